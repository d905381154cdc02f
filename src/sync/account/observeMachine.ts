import { accountRuntime } from '@/sync/account/accountRuntime';

export type MachineObserver = Pick<typeof accountRuntime, 'observeMachine' | 'unobserveMachine'>;

export interface MachineObservation {
  /** Whether the machine is held; fails where it can't be observed. Nobody has to wait for it. */
  held: Promise<boolean>;
  /** Lets go of this hold and no other: once, and also of one that is only granted afterwards. */
  release(): void;
}

/** Has a machine's events sent for the life of a screen or a request. */
export function observeMachine(
  machineId: string,
  runtime: MachineObserver = accountRuntime,
): MachineObservation {
  const held = runtime.observeMachine(machineId);
  held.catch(() => {});
  let isReleased = false;
  return {
    held,
    release() {
      if (isReleased) return;
      isReleased = true;
      held
        .then((isHeld) => (isHeld ? runtime.unobserveMachine(machineId) : undefined))
        .catch(() => {});
    },
  };
}

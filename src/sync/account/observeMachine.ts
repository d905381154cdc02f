import { accountRuntime } from '@/sync/account/accountRuntime';

export type MachineObserver = Pick<typeof accountRuntime, 'observeMachine' | 'unobserveMachine'>;

export interface MachineObservation {
  /** Whether the machine is observed. Fails if it can't be. A caller may ignore this promise. */
  held: Promise<boolean>;
  /** Ends this observation and no other, also if it has not begun yet. A second call does nothing. */
  release(): void;
}

/** The machine's events come until `release` is called, at the end of a screen or a request. */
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

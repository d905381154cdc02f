import { accountRuntime } from '@/sync/account/accountRuntime';

export type MachineObserver = Pick<typeof accountRuntime, 'observeMachine' | 'unobserveMachine'>;

export interface MachineObservation {
  /** Settles when the observation has begun, or fails if it can't begin. A caller may ignore this promise. */
  isObserved: Promise<boolean>;
  /** Ends only this observation, even if it has not begun yet. A second call does nothing. */
  release(): void;
}

/** The app receives the machine's events until `release` is called, for example when a screen closes. */
export function observeMachine(
  machineId: string,
  runtime: MachineObserver = accountRuntime,
): MachineObservation {
  const isObserved = runtime.observeMachine(machineId);
  isObserved.catch(() => {});
  let isReleased = false;
  return {
    isObserved,
    release() {
      if (isReleased) return;
      isReleased = true;
      isObserved
        .then((started) => (started ? runtime.unobserveMachine(machineId) : undefined))
        .catch(() => {});
    },
  };
}

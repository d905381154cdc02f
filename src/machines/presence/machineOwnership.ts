import type { Machine } from '@/model/machine/machine';

type Owned = Pick<Machine, 'role'> | null | undefined;

/** A stored machine has no role until the service's list has come, and counts as the user's own. */
export const isMachineOwner = (machine: Owned): boolean => !!machine && machine.role !== 'granted';

export type MachineSharingSurfaceState = 'owner' | 'forbidden' | 'loading' | 'missing';

export function getMachineSharingSurfaceState(
  machine: Owned,
  { loading, remoteResolved }: { loading: boolean; remoteResolved: boolean },
): MachineSharingSurfaceState {
  if (machine) return isMachineOwner(machine) ? 'owner' : 'forbidden';
  return loading || !remoteResolved ? 'loading' : 'missing';
}

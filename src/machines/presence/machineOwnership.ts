import type { Machine } from '@/model/machine/machine';

type Owned = Pick<Machine, 'role'> | null | undefined;

/** A stored machine has no role until the service's list has come, and counts as the user's own. */
export const isMachineOwner = (machine: Owned): boolean => !!machine && machine.role !== 'granted';

/** Somebody else's machine, on which this account may start and change nothing. */
export const isViewOnly = (machine: Pick<Machine, 'role' | 'permission'>): boolean =>
  machine.role === 'granted' && machine.permission === 'view';

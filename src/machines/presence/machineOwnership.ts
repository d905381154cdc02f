import type { Machine } from '@/model/machine/machine';

type Owned = Pick<Machine, 'role'> | null | undefined;

/** A stored machine has no role until the service's list arrives, and counts as the user's own. */
export const isMachineOwner = (machine: Owned): boolean => !!machine && machine.role !== 'granted';

/** Another account's machine, on which this account may only look. */
export const isViewOnly = (machine: Pick<Machine, 'role' | 'permission'>): boolean =>
  machine.role === 'granted' && machine.permission === 'view';

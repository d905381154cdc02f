import type { Machine } from '@/model/machine/machine';

type Owned = Pick<Machine, 'role'> | null | undefined;

/**
 * A machine that an earlier version of the app has stored has no role. It counts as the user's own until the service's
 * list arrives.
 */
export const isMachineOwner = (machine: Owned): boolean => !!machine && machine.role !== 'granted';

/** Whether the machine belongs to another account, and this account may change nothing on it. */
export const isViewOnly = (machine: Pick<Machine, 'role' | 'permission'>): boolean =>
  machine.role === 'granted' && machine.permission === 'view';

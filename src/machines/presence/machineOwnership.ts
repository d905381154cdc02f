import type { Machine } from '@/model/machine/machine';

type Owned = Pick<Machine, 'role'> | null | undefined;

/** A stored machine has no role until the service's list has come, and counts as the user's own. */
export const isMachineOwner = (machine: Owned): boolean => !!machine && machine.role !== 'granted';

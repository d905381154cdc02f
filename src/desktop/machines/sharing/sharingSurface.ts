import type { DesktopMachineListSurface } from '@/desktop/machines/machineInventory';
import type { Machine } from '@/model/machine/machine';

/** A stored machine has no role until the service's list has come, and may turn out to be anybody's. */
export function resolveDesktopMachineSharingSurface(known: {
  machine: Pick<Machine, 'role'> | undefined;
  list: DesktopMachineListSurface;
  /** The service's list has come. */
  remoteResolved: boolean;
}): 'owner' | 'forbidden' | 'loading' | 'missing' {
  const { machine, list, remoteResolved } = known;
  if (list === 'forbidden') return 'forbidden';
  if (!machine) return list === 'ready' || list === 'empty' ? 'missing' : 'loading';
  if (machine.role === 'owner') return 'owner';
  return machine.role || remoteResolved ? 'forbidden' : 'loading';
}

import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { MachineGrant } from '@/model/machine/machineGrant';
import type { ReadList } from '@/model/read/answers';
import { listedMachines } from '@/model/stores/machinesStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';

/** Asks only about an own machine. A stored one has no role, so the service's list comes first. */
export async function listOwnGrants(machineId: string): Promise<ReadList<MachineGrant>> {
  const machines = listedMachines() ?? (await reloadMachines());
  const isOwn = isMachineOwner(machines.find(({ id }) => id === machineId));
  return isOwn ? machineAccountClient.listGrants(machineId) : [];
}

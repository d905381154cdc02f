import { useMachinesStore } from '@/model/stores/machinesStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { getSyncEngine } from '@/sync/engine/engineRegistry';

/** Renames the machine at the service and in the app. The service sends no event for a new name. */
export async function renameMachine(machineId: string, name: string): Promise<void> {
  await machineAccountClient.updateMachine(machineId, name);
  useMachinesStore.getState().renameMachine(machineId, name);
  getSyncEngine()?.onMachineRenamed(machineId, name);
}

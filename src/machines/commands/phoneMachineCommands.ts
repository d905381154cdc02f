import { createMachineCommands } from '@/machines/commands/machineCommands';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { tellMachine } from '@/sync/account/askMachine';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';

/** The owner's commands, sent over the phone's own connections. Their results are shown at once. */
export function phoneMachineCommands(machineId: string) {
  const { renameMachine, removeMachine, updateMachineStatus } = useMachinesStore.getState();
  const isCurrent = whileSameAccount();
  return createMachineCommands(machineId, {
    machine: () => (isCurrent() ? machineById(machineId) : undefined),

    listMachines: reloadMachines,

    async rename(id, name) {
      await machineAccountClient.updateMachine(id, name);
      renameMachine(id, name);
    },

    async remove(id) {
      await machineAccountClient.removeMachine(id);
      removeMachine(id);
    },

    tell: tellMachine,
    record: (online, status) => updateMachineStatus(machineId, online, status),
  });
}

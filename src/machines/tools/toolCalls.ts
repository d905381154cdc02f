import type { MachineToolsCalls } from '@/machines/tools/machineTools';
import { machineById } from '@/model/stores/machinesStore';
import { draftSteps } from '@/projects/launch/launchCalls';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { askMachine } from '@/sync/account/askMachine';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { reloadMachines } from '@/sync/account/reloadMachines';

/** The calls for a machine's tools, on this phone's relay, service and database. */
export const toolCalls = (
  machineId: string,
): Omit<MachineToolsCalls, 'confirmImport' | 'openSession'> => ({
  ...draftSteps,
  machine: () => machineById(machineId),
  ask: askMachine,
  reloadMachines,
  catchUp: accountRuntime.reloadLists,
  isCurrent: whileSameAccount(),

  async discardSession(sessionId) {
    // First here, while it is still a draft: deleting a draft makes no request, so the service is asked
    // once.
    await accountRuntime.deleteSession(sessionId, 'none').catch(() => {});
    await machineAccountClient.deleteSession(sessionId).catch(() => {});
  },
});

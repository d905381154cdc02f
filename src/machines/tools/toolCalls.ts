import type { MachineToolsCalls } from '@/machines/tools/machineTools';
import { machineById } from '@/model/stores/machinesStore';
import { draftSteps } from '@/projects/launch/launchCalls';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { askMachine, tellMachine } from '@/sync/account/askMachine';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { ensureLocalSession } from '@/sync/account/ensureLocalSession';
import { refreshSession } from '@/sync/account/refreshSession';
import { reloadMachines } from '@/sync/account/reloadMachines';

/** The calls of `createMachineTools` on the phone. */
export const toolCalls = (
  machineId: string,
): Omit<MachineToolsCalls, 'confirmImport' | 'openSession'> => ({
  ...draftSteps,
  ensureLocalSession,
  machine: () => machineById(machineId),
  ask: askMachine,
  tell: tellMachine,
  refreshSession,
  reloadMachines,
  catchUp: accountRuntime.reloadLists,
  isCurrent: whileSameAccount(),

  async discardSession(sessionId) {
    // On this device, the session is still a draft, so deleting it here sends no request to the service.
    await accountRuntime.deleteSession(sessionId, 'none').catch(() => {});
    await machineAccountClient.deleteSession(sessionId).catch(() => {});
  },
});

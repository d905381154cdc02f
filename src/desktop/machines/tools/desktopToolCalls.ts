import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import type { MachineToolsCalls } from '@/machines/tools/machineTools';
import { readExternalAgentSession } from '@/model/read/readMachine';
import { allOf } from '@/model/read/shape';
import { machineById } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { askMachine } from '@/sync/account/askMachine';

const readSessions = allOf(readExternalAgentSession);

/**
 * Sends the requests about a machine's tools through the host. `reloadMachines` does nothing, because the
 * host reports every change itself.
 */
export function desktopToolCalls(
  machineId: string,
): Omit<MachineToolsCalls, 'confirmImport' | 'openSession'> {
  const isCurrent = whileSameAccount();
  const requireAccount = () => {
    if (!isCurrent()) throw new Error('Account changed');
  };
  return {
    machine: () => machineById(machineId),

    async ask(id, method, params, timeouts) {
      requireAccount();
      const refusalText = 'Machine operation failed.';
      const payload = await askMachine(id, method, params, { ...timeouts, refusalText });
      if (method === 'agent.external-sessions.list' && !readSessions(payload.sessions)) {
        throw new Error('Desktop machine agents bridge returned invalid data.');
      }
      return payload;
    },

    reloadMachines: async () => {},
    catchUp: () => desktopAccountActions.reconcile(),
    createSession: desktopAccountActions.createSession,

    async keepSession(session) {
      requireAccount();
      await desktopAccountActions.persistSession(session);
      requireAccount();
      useSessionsStore.getState().upsertSession(session);
    },

    discardSession: (sessionId) => desktopAccountActions.deleteSession(sessionId, 'none'),
    isCurrent,
  };
}

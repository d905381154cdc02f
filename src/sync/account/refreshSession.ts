import type { Session } from '@/model/session/session';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { machineById } from '@/model/stores/machinesStore';
import { askMachine } from '@/sync/account/askMachine';

const WAITS = { connectTimeoutMs: 5000, responseTimeoutMs: 90_000, repeatable: true };

/**
 * Lets the machine read the agent's conversation again, in which the person may have written in a terminal. New messages
 * arrive as always. Fails if the machine refuses or doesn't answer.
 */
export async function refreshSession(session: Session): Promise<void> {
  const { id: sessionId, machineId, agentType, agentSessionId = null, workDir } = session;
  const installationId = machineById(machineId)?.daemonInstallationId;
  if (!installationId) throw new Error('Not connected');
  const identity = personalSyncIdentity(installationId);
  const params = { ...identity, sessionId, agentType, agentSessionId, workDir };
  await askMachine(machineId, 'session.refresh', params, WAITS);
}

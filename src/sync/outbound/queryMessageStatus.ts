import { personalSyncIdentity } from '@/model/session/sessionSync';
import { machineById } from '@/model/stores/machinesStore';
import { db } from '@/storage/database/db';
import { getRelayManager } from '@/sync/relay/relayRegistry';
import { type DurableMessageStatus, requestDurableMessageStatus } from './durableSend';

const CONNECT_WAIT_MS = 5000;
const ANSWER_WAIT_MS = 15_000;

/**
 * Asks the session's machine whether it has a message. Fails if the machine can't be reached, or if `isActive`
 * says that the account has signed out.
 */
export async function queryMessageStatus(
  sessionId: string,
  clientMessageId: string,
  isActive: () => boolean,
): Promise<DurableMessageStatus> {
  // Reads the session from the database, because the lists may not contain it before its first message is
  // confirmed.
  const session = await db.getSessionSyncTarget(sessionId);
  if (!isActive()) throw new Error('inactive_account');
  const machine = machineById(session?.machineId);
  const relay = getRelayManager();
  if (!relay || !machine?.online || !machine.daemonInstallationId) {
    throw new Error('machine_offline');
  }
  return requestDurableMessageStatus(
    (frame) => relay.sendWhenReady(machine.id, frame, CONNECT_WAIT_MS, ANSWER_WAIT_MS),
    { ...personalSyncIdentity(machine.daemonInstallationId), sessionId, clientMessageId },
  );
}

import { payloadOf } from '@/model/machine/machineAnswer';
import { readQueue } from '@/model/read/readQueue';
import type { Session } from '@/model/session/session';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { machineById } from '@/model/stores/machinesStore';
import type { AccountRuntime } from '@/sync/account/accountRuntime';

const WAITS = { waitUntilReady: false, responseTimeoutMs: 5000 };

/** The id of the machine's daemon. Null or undefined if the machine is offline or unknown. */
export function reachableDaemon({ machineId }: Pick<Session, 'machineId'>) {
  const machine = machineById(machineId);
  return machine?.online ? machine.daemonInstallationId : null;
}

/**
 * Asks the machine whether the session's agent works. A run counts as over if nothing is heard of it for minutes, unless
 * the machine says that the agent is busy. `runtime` itself notes the answer. Returns null if there is none. Never fails.
 */
export async function askWhetherBusy(
  { id: sessionId, machineId }: Pick<Session, 'id' | 'machineId'>,
  { requestMachine }: Pick<AccountRuntime, 'requestMachine'>,
): Promise<boolean | null> {
  const daemonId = reachableDaemon({ machineId });
  if (!daemonId) return null;
  const params = { ...personalSyncIdentity(daemonId), sessionId };
  try {
    const answer = await requestMachine(machineId, 'chat.queue.get', params, WAITS);
    return readQueue(payloadOf(answer).queue)?.busy ?? null;
  } catch {
    return null;
  }
}

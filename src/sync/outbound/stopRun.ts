import type { Session, SessionActivity } from '@/model/session/session';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import type { AccountRuntime } from '@/sync/account/accountRuntime';
import { connectionTime } from '@/sync/relay/status/connectivity';

type Runtime = Pick<AccountRuntime, 'requestMachine' | 'readActivity' | 'getConnectivitySnapshot'>;

interface RunOnScreen {
  runId: string;
  session: Pick<Session, 'id' | 'machineId'>;
  daemonInstallationId: string;
}

const WAITS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };

/** For `chat.abort`, which must not wait for another connection (see `stopRun`). */
export const AT_ONCE = { waitUntilReady: false, responseTimeoutMs: 30_000 };

/**
 * Stops the run that a person has seen on the screen. Returns false if this run has already ended.
 *
 * `chat.abort` names no run: the machine stops whatever runs when the request arrives. After a break of the
 * connection, this may be the next run. So the connection comes first, then the question what the agent does now,
 * and `abort` is called only if the agent still does the run on the screen.
 *
 * Fails if the machine can't be reached, or if `isWanted` returns false before the request is sent.
 */
export async function stopRun(
  { runId, session, daemonInstallationId }: RunOnScreen,
  runtime: Runtime,
  abort: (activity: SessionActivity) => Promise<void>,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  // This request waits for a connection. Its answer also tells whether an agent that was silent for long still works.
  const asked = { ...personalSyncIdentity(daemonInstallationId), sessionId: session.id };
  await runtime.requestMachine(session.machineId, 'chat.queue.get', asked, WAITS);
  const connection = connectionTime(runtime.getConnectivitySnapshot());
  const activity = await runtime.readActivity(session.id);
  if (activity?.runId !== runId) return false;
  if (!isWanted() || connectionTime(runtime.getConnectivitySnapshot()) !== connection)
    throw new Error('Agent stop was not sent');
  await abort(activity);
  return true;
}

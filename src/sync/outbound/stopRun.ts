import type { Session, SessionActivity } from '@/model/session/session';
import type { AccountRuntime } from '@/sync/account/accountRuntime';
import { connectionTime } from '@/sync/relay/status/connectivity';

export type StopRuntime = Pick<
  AccountRuntime,
  'requestMachine' | 'changeMachine' | 'followMachine' | 'readActivity' | 'getConnectivitySnapshot'
>;

interface RunOnScreen {
  runId: string;
  session: Pick<Session, 'id' | 'machineId'>;
}

const CONNECT_WAIT_MS = 15_000;

/** For `chat.abort`, which must not wait for another connection (see `stopRun`). */
export const AT_ONCE = { waitUntilReady: false, responseTimeoutMs: 30_000 };

/** Resolves when there is a connection over which the machine can be asked. Usually there is one already. */
function connected(machineId: string, { followMachine }: StopRuntime): Promise<void> {
  let end = () => {};
  return new Promise<void>((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('Not connected')), CONNECT_WAIT_MS);
    const unfollow = followMachine(machineId, (state) => state === 'connected' && resolve());
    end = () => {
      clearTimeout(timer);
      unfollow();
    };
  }).finally(() => end());
}

/**
 * Stops the run that a person has seen on the screen. Returns false if this run has already ended.
 *
 * `chat.abort` names no run: the machine stops whatever runs when the request arrives. After a break of the
 * connection, this may be the next run. So the connection comes first, then the question what the agent does now,
 * and `abort` is called only if the agent still does the run on the screen. If the connection is not broken, the
 * app knows the answer, and `abort` is called at once.
 *
 * Fails if there is no connection, or if `isWanted` returns false before the request is sent.
 */
export async function stopRun(
  { runId, session }: RunOnScreen,
  runtime: StopRuntime,
  abort: (activity: SessionActivity) => Promise<void>,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  await connected(session.machineId, runtime);
  const connection = connectionTime(runtime.getConnectivitySnapshot());
  const activity = await runtime.readActivity(session.id);
  if (activity?.runId !== runId) return false;
  if (!isWanted() || connectionTime(runtime.getConnectivitySnapshot()) !== connection)
    throw new Error('Agent stop was not sent');
  await abort(activity);
  return true;
}

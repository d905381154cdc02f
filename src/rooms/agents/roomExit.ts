import { describeLeftWork, endOpenWork, type LeftWork } from '@/chat/ending/conversationEnd';
import { i18n } from '@/i18n/setup';
import { whenever } from '@/model/screen/whenever';
import { alert } from '@/platform/dialogs';
import { okButton } from '@/platform/dialogs/drawnDialogs';
import { scheduleClient } from '@/schedules/scheduleClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  flushRoomExits,
  type RoomExit,
  roomExitIds,
  roomExitOf,
} from '@/storage/documents/roomExits';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { keepDraftForNextSession } from '@/sync/outbound/keepDraftForNextSession';
import { typedText, unsentMessages } from '@/sync/outbound/unsentMessages';
import { connectionTime } from '@/sync/relay/status/connectivity';
import { finishBeforeSleep } from '@/sync/relay/urgentWork';
import { assertSameAccount } from './assertSameAccount';
import { endAgentRun } from './participation/agentRun';

// When one of the person's own agents leaves its room, its conversation stays on the service. No screen leads there any
// more, so the agent's work has to end. But it ends only once the agent has certainly left:
//
//     the exit is stored ──▶ the service is asked for the change
//                             ├─ made ──────────────▶ the work ends
//                             └─ refused, no answer, or the app was closed ──▶ is the agent still in its room?
//                                                      ├─ no ──▶ the work ends
//                                                      ├─ yes ─▶ nothing ends
//                                                      └─ the service does not answer ─▶ asked with the next connection

const signedInId = () => useAuthStore.getState().user?.id;

/** The conversations whose exit is being made or finished. */
const underWay = new Set<string>();

async function isInRoom(sessionId: string): Promise<boolean> {
  const binding = await roomAccountClient.getSessionBinding(sessionId);
  return !!binding && binding.status !== 'detached' && binding.room.status === 'active';
}

/** Tells the person what may still run, and what the agent has not carried out. Settles when they have read it. */
async function tell({ agentName, waiting }: RoomExit, left: LeftWork): Promise<void> {
  const { t } = i18n;
  const messages = [...new Set(waiting)].map((text) => `“${text}”`);
  const parts = [
    describeLeftWork(t, left),
    messages.length > 0 && [t('ending_dropped_messages'), ...messages].join('\n'),
  ].filter(Boolean);
  if (parts.length === 0) return;
  await new Promise<void>((resolve) =>
    alert(agentName, parts.join('\n\n'), [{ ...okButton(), onPress: resolve }]),
  );
}

async function endWork(accountId: string, sessionId: string): Promise<void> {
  const account = { isSignedIn: () => signedInId() === accountId };
  const stored = roomExitOf(accountId, sessionId);
  const exit = stored.get();
  if (!exit) return;
  // Otherwise the messages that wait on this device would still be sent to the agent.
  if (!exit.startsOver) keepDraftForNextSession(accountId, sessionId);
  const ports = { runtime: accountRuntime, sessions: sessionAccountClient };
  const left = await endOpenWork([sessionId], scheduleClient, () =>
    endAgentRun(ports, sessionId, async (texts) => {
      assertSameAccount(account);
      stored.save({ ...exit, waiting: [...exit.waiting, ...texts] });
      await flushRoomExits().catch(() => {});
    }),
  );
  assertSameAccount(account);
  if (exit.startsOver) await accountRuntime.deleteSession(sessionId, 'none');
  assertSameAccount(account);
  await tell(stored.get() ?? exit, left);
  assertSameAccount(account);
  stored.remove();
}

async function endWorkIfLeft(accountId: string, sessionId: string, hasLeft: boolean) {
  const isSignedIn = () => signedInId() === accountId;
  if (!isSignedIn()) return;
  if (hasLeft || !(await isInRoom(sessionId))) await endWork(accountId, sessionId);
  else if (isSignedIn()) roomExitOf(accountId, sessionId).remove();
}

/** Never fails. What could not be done stays stored, and is done with the next connection. */
async function finish(accountId: string, sessionId: string, hasLeft: boolean): Promise<void> {
  underWay.add(sessionId);
  await endWorkIfLeft(accountId, sessionId, hasLeft).catch(() => {});
  underWay.delete(sessionId);
}

/**
 * Makes a change after which these agents have left their room, or have started over there. Settles like `change`. The
 * agents' work ends afterwards.
 */
export async function leaveRoomBy<Answer>(
  agents: readonly { sessionId: string; agentName: string }[],
  change: () => Promise<Answer>,
  { startsOver = false } = {},
): Promise<Answer> {
  const accountId = signedInId();
  if (!accountId || agents.length === 0) return change();
  for (const { sessionId, agentName } of agents) {
    underWay.add(sessionId);
    // After a new start, the messages that wait on this device are in the new conversation's composer.
    const waiting = startsOver ? [] : unsentMessages(accountId, sessionId).map(typedText);
    roomExitOf(accountId, sessionId).save({ agentName, startsOver, waiting });
  }
  await flushRoomExits().catch(() => {});
  let hasLeft = false;
  try {
    const answer = await change();
    hasLeft = true;
    return answer;
  } finally {
    const finished = agents.map(({ sessionId }) => finish(accountId, sessionId, hasLeft));
    void finishBeforeSleep(Promise.all(finished));
  }
}

/** Finishes the exits that were interrupted, after each new connection. Runs until the returned function is called. */
export const startRoomExits = (): (() => void) =>
  whenever(
    [useAuthStore, { subscribe: accountRuntime.subscribeConnectivity }],
    () => [signedInId(), connectionTime(accountRuntime.getConnectivitySnapshot())] as const,
    ([accountId, connectedAt]) => {
      if (!accountId || connectedAt === null) return;
      for (const sessionId of roomExitIds(accountId)) {
        if (!underWay.has(sessionId)) void finish(accountId, sessionId, false);
      }
    },
  );

import {
  describeLeftWork,
  endOpenWork,
  inTime,
  type LeftWork,
} from '@/chat/ending/conversationEnd';
import { tellLeftSchedules } from '@/chat/ending/endingSchedules';
import { i18n } from '@/i18n/setup';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { whenever } from '@/model/screen/whenever';
import { type Session, waitsForPerson } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { sessionById } from '@/model/stores/sessionsStore';
import { toMs } from '@/model/text/time';
import { scheduleClient } from '@/schedules/scheduleClient';
import { serviceNowText } from '@/service/http/serviceClock';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { getChatDraft } from '@/storage/documents/chatDrafts';
import { getChatOutboundMessages } from '@/storage/documents/chatOutbound';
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
import { tellAfterExit } from './tellAfterExit';

// When one of the person's own agents leaves its room, its conversation stays on the service, and the agent would go on
// with its work there. So this work has to end. But it ends only once the agent has certainly left:
//
//     the exit is stored ──▶ the service is asked for the change
//                             ├─ made ──────────────▶ the work ends
//                             └─ refused, no answer, or the app was closed ──▶ is the agent still in its room?
//                                                      ├─ no ──▶ the work ends
//                                                      ├─ yes ─▶ nothing ends
//                                                      └─ the service does not answer ─▶ asked with the next connection
//
// If the agent's machine can't be reached, the person reads that the task may still be running. The exit stays stored, and
// the work ends when the machine is back. But the agent's page leads to the conversation meanwhile. If the person has gone
// on there, nothing of it ends any more.
//
// An agent that starts over stays in the room with a new conversation, and its old one is deleted in the same way. Service
// and machine end the work of a deleted conversation themselves.

const signedInId = () => useAuthStore.getState().user?.id;

const onlineMachines = () =>
  useMachinesStore
    .getState()
    .machines.flatMap(({ id, online }) => (online ? id : []))
    .join();

/** For each conversation, the latest attempt to make or to finish its exit. An earlier attempt does nothing any more. */
const latest = new Map<string, () => boolean>();

/** The returned function tells whether the attempt is still the latest, and its account signed in. */
function beginAttempt(sessionId: string): () => boolean {
  const isSignedIn = whileSameAccount();
  const isCurrent = () => latest.get(sessionId) === isCurrent && isSignedIn();
  latest.set(sessionId, isCurrent);
  return isCurrent;
}

/** What may still run, and what the agent has not carried out. Empty if the person need not read anything. */
function describeExit({ waiting, isTold }: RoomExit, left: LeftWork): string {
  const { t } = i18n;
  const messages = [...new Set(waiting)].map((text) => `“${text}”`);
  const parts = [
    !isTold && describeLeftWork(t, left),
    messages.length > 0 && [t('ending_dropped_messages'), ...messages].join('\n'),
  ];
  return parts.filter(Boolean).join('\n\n');
}

/** Identifies the person's last message. */
const messageIn = (session: Session | undefined) => `message ${session?.lastUserMessageAt}`;
/** Identifies the question for whose answer the agent waits. The answer changes the conversation, and so its revision. */
const questionIn = (session: Session | undefined) => `question ${session?.bodyRevision}`;

/**
 * Whether the person has gone on with the conversation since the exit was stored, on this or another device. Then there is a
 * new message, or the agent's question was answered. But a message that has waited counts as new too when the agent begins
 * with it, so the person must also have opened the conversation.
 */
async function hasGoneOn(accountId: string, sessionId: string): Promise<boolean> {
  const { isTold, leftText, storedAt, lastStep } = roomExitOf(accountId, sessionId).get() ?? {};
  const draft = getChatDraft(accountId, sessionId);
  // Messages from before the exit became a part of the draft before the person was told.
  const hasWritten =
    getChatOutboundMessages(accountId, sessionId).length > 0 || (draft && draft.text !== leftText);
  if (isTold && hasWritten) return true;
  const session = await sessionAccountClient.getSession(sessionId).catch(unlessGone);
  if (!session) return false;
  const isSame = lastStep === messageIn(session) || lastStep === questionIn(session);
  return !isSame && toMs(session.userState?.lastReadAt) > toMs(storedAt);
}

async function endWork(
  accountId: string,
  sessionId: string,
  isCurrent: () => boolean,
  goesOn: boolean,
): Promise<void> {
  const stored = roomExitOf(accountId, sessionId);
  const exit = stored.get();
  if (!exit) return;
  const assertCurrent = () => assertSameAccount({ isSignedIn: isCurrent });
  const tell = (ending: Promise<string>) =>
    tellAfterExit({ agentName: exit.agentName, isWanted: isCurrent }, ending);
  if (goesOn) {
    // An interrupted attempt may have removed messages of which the person has not read yet.
    await tell(Promise.resolve(describeExit(exit, [])));
    assertCurrent();
    return stored.remove();
  }
  // Otherwise the messages that wait on this device would still be sent to the agent.
  keepDraftForNextSession(accountId, sessionId);
  if (exit.startsOver) {
    await accountRuntime.deleteSession(sessionId, 'none');
    tellLeftSchedules(exit.agentName, [sessionId]);
    return stored.remove();
  }
  const machinesBefore = onlineMachines();
  let isUnreachable = false;
  const end = async () => {
    const left = await endOpenWork([sessionId], scheduleClient, async () => {
      // Once the person has read that the task may still be running, only its machine can tell that it is over.
      const wasWorking = exit.isTold || exit.wasWorking;
      const runEnd = await endAgentRun({ sessionId, wasWorking }, async (texts) => {
        assertCurrent();
        stored.save({ ...exit, waiting: [...exit.waiting, ...texts] });
        await flushRoomExits().catch(() => {});
      });
      isUnreachable = runEnd === 'unreachable';
      return runEnd === 'stopped';
    });
    assertCurrent();
    return describeExit(stored.get() ?? exit, left);
  };
  await tell(end());
  assertCurrent();
  if (!isUnreachable) return stored.remove();
  const leftText = getChatDraft(accountId, sessionId)?.text;
  stored.save({ ...exit, waiting: [], isTold: true, leftText });
  // The machine may have come back meanwhile.
  if (onlineMachines() !== machinesBefore) await finish(accountId, sessionId, isCurrent, false);
}

/** Never fails. What could not be done stays stored, and is tried again later. */
async function finish(
  accountId: string,
  sessionId: string,
  isCurrent: () => boolean,
  hasLeft: boolean,
): Promise<void> {
  const assertCurrent = () => assertSameAccount({ isSignedIn: isCurrent });
  try {
    assertCurrent();
    const [isOut, goesOn] = hasLeft
      ? [true, false]
      : await Promise.all([
          roomAccountClient.isRoomless(sessionId),
          hasGoneOn(accountId, sessionId),
        ]);
    assertCurrent();
    if (isOut) await endWork(accountId, sessionId, isCurrent, goesOn);
    else roomExitOf(accountId, sessionId).remove();
  } catch {}
  if (latest.get(sessionId) === isCurrent) latest.delete(sessionId);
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
  const attempts = agents.map((agent) => ({ ...agent, isCurrent: beginAttempt(agent.sessionId) }));
  const storing = attempts.map(async ({ sessionId, agentName, isCurrent }) => {
    const session =
      (await inTime(sessionAccountClient.getSession(sessionId))) ?? sessionById(sessionId);
    if (!isCurrent()) return;
    const exit = roomExitOf(accountId, sessionId);
    // After a new start, the messages that wait on this device are in the new conversation's composer.
    const unsent = startsOver ? [] : unsentMessages(accountId, sessionId).map(typedText);
    exit.save({
      agentName,
      startsOver,
      waiting: [...(exit.get()?.waiting ?? []), ...unsent],
      storedAt: serviceNowText(),
      lastStep: waitsForPerson(session?.activity) ? questionIn(session) : messageIn(session),
      wasWorking: session && !!session.activity,
    });
  });
  await Promise.all(storing);
  await flushRoomExits().catch(() => {});
  let hasLeft = false;
  try {
    const answer = await change();
    hasLeft = true;
    return answer;
  } finally {
    const finished = attempts.map(({ sessionId, isCurrent }) =>
      finish(accountId, sessionId, isCurrent, hasLeft),
    );
    void finishBeforeSleep(Promise.all(finished));
  }
}

/**
 * Finishes the exits that were interrupted, after each new connection and when a machine is back. Runs until the returned
 * function is called.
 */
export const startRoomExits = (): (() => void) =>
  whenever(
    [useAuthStore, { subscribe: accountRuntime.subscribeConnectivity }, useMachinesStore],
    () =>
      [
        signedInId(),
        connectionTime(accountRuntime.getConnectivitySnapshot()),
        onlineMachines(),
      ] as const,
    ([accountId, connectedAt]) => {
      if (!accountId || connectedAt === null) return;
      for (const sessionId of roomExitIds(accountId)) {
        if (!latest.get(sessionId)?.())
          void finish(accountId, sessionId, beginAttempt(sessionId), false);
      }
    },
  );

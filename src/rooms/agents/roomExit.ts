import { describeLeftWork, endOpenWork, type LeftWork } from '@/chat/ending/conversationEnd';
import { tellLeftSchedules } from '@/chat/ending/endingSchedules';
import { i18n } from '@/i18n/setup';
import { whenever } from '@/model/screen/whenever';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { scheduleClient } from '@/schedules/scheduleClient';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import {
  flushRoomExits,
  type RoomExit,
  roomExitIds,
  roomExitOf,
} from '@/storage/documents/roomExits';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { keepDraftForNextSession } from '@/sync/outbound/keepDraftForNextSession';
import { typedText, unsentMessages } from '@/sync/outbound/unsentMessages';
import { connectionTime } from '@/sync/relay/status/connectivity';
import { finishBeforeSleep } from '@/sync/relay/urgentWork';
import { assertSameAccount } from './assertSameAccount';
import { endAgentRun } from './participation/agentRun';
import { tellAfterExit } from './tellAfterExit';

// When one of the person's own agents leaves its room, its conversation stays on the service. No screen leads there any
// more, so the agent's work has to end. But it ends only once the agent has certainly left:
//
//     the exit is stored ──▶ the service is asked for the change
//                             ├─ made ──────────────▶ the work ends
//                             └─ refused, no answer, or the app was closed ──▶ is the agent still in its room?
//                                                      ├─ no ──▶ the work ends
//                                                      ├─ yes ─▶ nothing ends
//                                                      └─ the service does not answer ─▶ asked with the next connection
//
// If the agent's machine can't be reached, the person reads that the task may still be running. The exit stays stored, and
// the work ends when the machine is back.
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

async function endWork(
  accountId: string,
  sessionId: string,
  isCurrent: () => boolean,
): Promise<void> {
  const stored = roomExitOf(accountId, sessionId);
  const exit = stored.get();
  if (!exit) return;
  const assertCurrent = () => assertSameAccount({ isSignedIn: isCurrent });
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
      const runEnd = await endAgentRun(sessionId, async (texts) => {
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
  await tellAfterExit({ agentName: exit.agentName, isWanted: isCurrent }, end());
  assertCurrent();
  if (!isUnreachable) return stored.remove();
  stored.save({ ...exit, waiting: [], isTold: true });
  // The machine may have come back meanwhile.
  if (onlineMachines() !== machinesBefore) await endWork(accountId, sessionId, isCurrent);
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
    const isOut = hasLeft || (await roomAccountClient.isRoomless(sessionId));
    assertCurrent();
    if (isOut) await endWork(accountId, sessionId, isCurrent);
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
  const attempts = agents.map(({ sessionId, agentName }) => {
    const exit = roomExitOf(accountId, sessionId);
    // After a new start, the messages that wait on this device are in the new conversation's composer.
    const unsent = startsOver ? [] : unsentMessages(accountId, sessionId).map(typedText);
    exit.save({ agentName, startsOver, waiting: [...(exit.get()?.waiting ?? []), ...unsent] });
    return { sessionId, isCurrent: beginAttempt(sessionId) };
  });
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

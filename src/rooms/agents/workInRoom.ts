import {
  endOpenWork,
  type LeftWork,
  NO_OPEN_WORK,
  type OpenWork,
  readOpenWork,
} from '@/chat/ending/conversationEnd';
import { tellLeftWork } from '@/chat/ending/tellLeftWork';
import type { RoomMember } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { sessionById } from '@/model/stores/sessionsStore';
import { scheduleClient } from '@/schedules/scheduleClient';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { assertSameAccount } from './assertSameAccount';
import type { ParticipationAction } from './participation/actionTexts';
import { endAgentRun, shownRunId } from './participation/agentRun';
import type { RoomAgentPorts } from './roomAgentPorts';

// What the person's own agent does in a room, and what ends when the agent leaves the room or starts over there.

type Schedules = RoomAgentPorts['schedules'];

/** What an action on the agent ends besides the agent's conversation. */
export async function workEndedBy(
  action: ParticipationAction,
  session: Session,
  schedules: Schedules,
): Promise<OpenWork> {
  if (action === 'stop') return NO_OPEN_WORK;
  // A restart is refused while a task runs.
  const isRunning = action === 'remove' && !!shownRunId(session);
  return readOpenWork([session.id], schedules, isRunning);
}

/** What ends when this member is removed. For members other than the person's own agents: nothing. */
export async function readWorkInRoom(
  { ownBinding }: RoomMember,
  schedules: Schedules = scheduleClient,
): Promise<OpenWork> {
  const sessionId = ownBinding?.kivoSessionId;
  if (!sessionId) return NO_OPEN_WORK;
  const session = sessionById(sessionId);
  return readOpenWork([sessionId], schedules, !!session && !!shownRunId(session));
}

/** Ends the agent's running task and its scheduled tasks. Returns what may still run. Never fails. */
export const endWorkInRoom = (
  ports: Pick<RoomAgentPorts, 'runtime' | 'sessions' | 'schedules'>,
  sessionId: string,
): Promise<LeftWork> =>
  endOpenWork([sessionId], ports.schedules, () => endAgentRun(ports, sessionId));

/**
 * Removes a member with `remove`. If the member is one of the person's own agents, its work in the room is ended first.
 * For the list of all members, where a room's owner finds their own agents too.
 */
export async function endWorkAndRemove<Answer>(
  { ownBinding, displayAlias }: RoomMember,
  remove: () => Promise<Answer>,
): Promise<Answer> {
  const sessionId = ownBinding?.kivoSessionId;
  if (!sessionId) return remove();
  const ports = {
    isSignedIn: whileSameAccount(),
    runtime: accountRuntime,
    sessions: sessionAccountClient,
    schedules: scheduleClient,
  };
  const left = await endWorkInRoom(ports, sessionId);
  assertSameAccount(ports);
  const answer = await remove();
  if (ports.isSignedIn()) tellLeftWork(displayAlias, left);
  return answer;
}

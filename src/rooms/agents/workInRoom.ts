import { NO_OPEN_WORK, type OpenWork, readOpenWork } from '@/chat/ending/conversationEnd';
import type { RoomMember, RoomOwnBinding } from '@/model/room/room';
import { getSessionLiveActivity } from '@/model/session/session';
import { sessionById } from '@/model/stores/sessionsStore';
import { scheduleClient } from '@/schedules/scheduleClient';
import type { ParticipationAction } from './participation/actionTexts';
import { askWhetherWorking } from './participation/agentRun';
import { leaveRoomBy } from './roomExit';

// What the person's own agents do in a room, and what ends when they leave it.

/** A member of a room. Only the person's own agents have a binding. */
export interface AgentInRoom extends Pick<RoomMember, 'displayAlias'> {
  ownBinding?: Pick<RoomOwnBinding, 'kivoSessionId'>;
}

/** The conversations of those members that are the person's own agents. */
const conversationsOf = (members: readonly AgentInRoom[]) =>
  members.flatMap(({ ownBinding, displayAlias }) =>
    ownBinding?.kivoSessionId
      ? { sessionId: ownBinding.kivoSessionId, agentName: displayAlias }
      : [],
  );

const idsOf = (members: readonly AgentInRoom[]) =>
  conversationsOf(members).map(({ sessionId }) => sessionId);

/** Whether one of the agents works. The machines are asked only if the app does not know of any running task. */
async function isAnyWorking(sessionIds: readonly string[]): Promise<boolean | null> {
  if (sessionIds.some((id) => getSessionLiveActivity(sessionById(id)))) return true;
  const answers = await Promise.all(
    sessionIds.map((id) => askWhetherWorking(id).catch(() => null)),
  );
  return answers.includes(true) || (answers.includes(null) ? null : false);
}

/** What ends when these members leave the room. For members other than the person's own agents: nothing. */
export async function readWorkInRoom(members: readonly AgentInRoom[]): Promise<OpenWork> {
  const sessionIds = idsOf(members);
  if (sessionIds.length === 0) return NO_OPEN_WORK;
  return readOpenWork(sessionIds, scheduleClient, isAnyWorking(sessionIds));
}

/** What an action on the agent ends besides the agent's conversation. */
export async function workEndedBy(
  action: ParticipationAction,
  agent: AgentInRoom,
): Promise<OpenWork> {
  if (action === 'stop') return NO_OPEN_WORK;
  if (action === 'remove') return readWorkInRoom([agent]);
  // A restart is refused while a task runs, so it stops none.
  return readOpenWork(idsOf([agent]), scheduleClient);
}

/**
 * Makes a change after which these members no longer belong to their room. Settles like `change`. Once the members have
 * left, the work of those who are the person's own agents ends, and the person reads what may still run.
 */
export const changeAndEndWork = <Answer>(
  members: readonly AgentInRoom[],
  change: () => Promise<Answer>,
): Promise<Answer> => leaveRoomBy(conversationsOf(members), change);

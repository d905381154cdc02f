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

const hasSession = ({ ownBinding }: RoomMember) => !!ownBinding?.kivoSessionId;
const sessionIdOf = ({ ownBinding }: RoomMember) => ownBinding?.kivoSessionId ?? '';

/** What ends when these members leave the room. For members other than the person's own agents: nothing. */
export async function readWorkInRoom(
  members: readonly RoomMember[],
  schedules: Schedules = scheduleClient,
): Promise<OpenWork> {
  const sessionIds = members.filter(hasSession).map(sessionIdOf);
  if (sessionIds.length === 0) return NO_OPEN_WORK;
  const isRunning = sessionIds.some((id) => {
    const session = sessionById(id);
    return !!session && !!shownRunId(session);
  });
  return readOpenWork(sessionIds, schedules, isRunning);
}

/** Ends the agent's running task and its scheduled tasks. Returns what may still run. Never fails. */
export const endWorkInRoom = (
  ports: Pick<RoomAgentPorts, 'runtime' | 'sessions' | 'schedules'>,
  sessionId: string,
): Promise<LeftWork> =>
  endOpenWork([sessionId], ports.schedules, () => endAgentRun(ports, sessionId));

/**
 * Makes a change after which these members no longer belong to their room, and ends the work of those who are the
 * person's own agents.
 */
export async function changeAndEndWork<Answer>(
  members: readonly RoomMember[],
  change: () => Promise<Answer>,
): Promise<Answer> {
  const agents = members.filter(hasSession);
  if (agents.length === 0) return change();
  const ports = {
    isSignedIn: whileSameAccount(),
    runtime: accountRuntime,
    sessions: sessionAccountClient,
    schedules: scheduleClient,
  };
  const left = await Promise.all(agents.map((agent) => endWorkInRoom(ports, sessionIdOf(agent))));
  assertSameAccount(ports);
  const answer = await change();
  if (ports.isSignedIn()) {
    for (const [index, { displayAlias }] of agents.entries())
      tellLeftWork(displayAlias, left[index] ?? []);
  }
  return answer;
}

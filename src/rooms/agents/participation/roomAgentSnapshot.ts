import type { Agent } from '@/model/agent/agent';
import type { Room, RoomMember, RoomSessionBinding } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { canManageSession, effectiveModelId } from '@/model/session/sessionRules';
import { isBound } from '@/rooms/roomMemberRules';

/** The records of the user's own agent in one room. All belong to the same session. */
export interface RoomAgentSnapshot {
  room: Room;
  member: RoomMember;
  agent: Agent;
  session: Session;
  binding: RoomSessionBinding;
}

/** Whether the user can manage the agent. False after a failed load: the data may be outdated. */
export function mayManageRoomAgent(
  snapshot: RoomAgentSnapshot | null,
  failed: boolean,
  accountId: string,
): boolean {
  if (!snapshot || failed || !accountId) return false;
  const { room, member, session, binding } = snapshot;
  return (
    member.ownerUserId === accountId &&
    canManageSession(session, accountId) &&
    room.status === 'active' &&
    isBound(binding)
  );
}

/** The model of the agent's session, and whether the session differs from the agent's settings. */
export function roomAgentRuntime({ agent, session }: Pick<RoomAgentSnapshot, 'agent' | 'session'>) {
  const model = effectiveModelId(session) || null;
  const different =
    session.agentType !== agent.runtimeAdapter ||
    session.workDir !== agent.workDir ||
    session.machineId !== agent.machineId ||
    (session.sessionMode ?? 'standard') !== agent.sessionMode ||
    (model !== null && model !== agent.modelId);
  return { model, different };
}

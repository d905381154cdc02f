import type { Agent } from '@/model/agent/agent';
import type { Room, RoomMember, RoomSessionBinding } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { canManageSession, effectiveModelId } from '@/model/session/sessionRules';
import { isBound } from '@/rooms/roomMemberRules';

/** One's own agent in one room. All five tell of the same room, agent and session. */
export interface RoomAgentSnapshot {
  room: Room;
  member: RoomMember;
  agent: Agent;
  session: Session;
  binding: RoomSessionBinding;
}

/** `failed`: the last load did, so the snapshot may no longer be true. */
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

/** The model of the agent's conversation, and whether that runs otherwise than the agent is set to. */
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

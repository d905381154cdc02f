import * as read from '@/model/read/fields';
import { readAgent } from '@/model/read/readAgent';
import { readRoom, readRoomMember, readSessionBinding } from '@/model/read/readRoom';
import { readSession } from '@/model/read/readSession';
import { allOf } from '@/model/read/shape';
import type { Session } from '@/model/session/session';
import { isRecord } from '@/model/value/isRecord';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';
import type { RoomAgentChoice } from '@/rooms/agents/add/agentSelection';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import type { RoomAgentModeChange } from '@/rooms/agents/participation/modeChange';
import type { RoomAgentSnapshot } from '@/rooms/agents/participation/roomAgentSnapshot';

/** The error's message is the host's code for the failure. */
class DesktopRoomAgentError extends DesktopHostError {
  override name = 'DesktopRoomAgentError';
}

const host = createDesktopPort({
  Failure: DesktopRoomAgentError,
  unavailable: 'Desktop account bridge is unavailable.',
});

const invalid = (code: string) => new DesktopRoomAgentError('INVALID_OUTPUT', code);

interface RoomAgent {
  roomId: string;
  agentIdentityId: string;
}

const readParts = read.record<RoomAgentSnapshot>({
  room: read.needed(readRoom),
  member: read.needed(readRoomMember),
  agent: read.needed(readAgent),
  session: read.needed(readSession),
  binding: read.needed(readSessionBinding),
});

/** Fails unless the five records belong to the requested room and agent, and to the same session. */
function readSnapshot(value: unknown, { roomId, agentIdentityId }: RoomAgent): RoomAgentSnapshot {
  const parts = readParts(value);
  const isConsistent =
    parts?.room.id === roomId &&
    parts.agent.id === agentIdentityId &&
    parts.member.agentIdentityId === agentIdentityId &&
    parts.session.agentIdentityId === agentIdentityId &&
    parts.member.ownBinding?.kivoSessionId === parts.session.id &&
    parts.binding.room.id === roomId;
  if (!parts || !isConsistent) throw invalid('room_agent_binding_unavailable');
  return parts;
}

export const readDesktopRoomAgent = async (agent: RoomAgent): Promise<RoomAgentSnapshot> =>
  readSnapshot(await host.sync('room.agent.get', [agent]), agent);

/** Fails with "agent_mode_conflict" if another device has changed the work mode meanwhile. */
export const setDesktopRoomAgentMode = async (
  change: RoomAgentModeChange,
): Promise<RoomAgentSnapshot> =>
  readSnapshot(await host.sync('room.agent.setMode', [change]), change);

export interface DesktopRoomAgentTarget extends RoomAgent {
  memberId: string;
  bindingId: string;
  sessionId: string;
}

/** The host acts only once for each `operationId`, even if the request is repeated. */
type Operation = DesktopRoomAgentTarget & { operationId: string };

/** Returns the agent's new session. Fails if the answer contains none. */
export async function restartDesktopRoomAgent(target: Operation): Promise<Session> {
  const answer = await host.sync('room.agent.restart', [target]);
  const session = isRecord(answer) ? readSession(answer.session) : undefined;
  const isProven =
    isRecord(answer) &&
    answer.previousSessionId === target.sessionId &&
    session?.agentIdentityId === target.agentIdentityId &&
    session.id !== target.sessionId;
  if (!session || !isProven) throw invalid(UNKNOWN_RESULT);
  return session;
}

export async function removeDesktopRoomAgent(target: Operation): Promise<void> {
  const answer = await host.sync('room.agent.remove', [target]);
  if (!isRecord(answer) || answer.removed !== true) throw invalid(UNKNOWN_RESULT);
}

export interface DesktopRoomAgentAddRequest {
  /** All attempts to add the same agents have the same id. */
  operationId: string;
  roomId: string;
  agents: RoomAgentChoice[];
}

interface AddedAgent {
  agentIdentityId: string;
  sessionId: string;
  memberId: string;
  bindingId: string;
}

interface AddFailure {
  agentIdentityId: string;
  code: string;
  /** "reconcile": the outcome is unknown. "blocked": trying again cannot help. */
  recovery: 'retry' | 'reconcile' | 'blocked';
}

export interface DesktopRoomAgentAddResult {
  completed: AddedAgent[];
  pendingAgentIds: string[];
  /** Why the first pending agent is not in the room yet. */
  failure?: AddFailure;
}

const readAddition = read.record<DesktopRoomAgentAddResult>({
  completed: read.needed(
    allOf(
      read.record<AddedAgent>({
        agentIdentityId: read.id,
        sessionId: read.id,
        memberId: read.id,
        bindingId: read.id,
      }),
    ),
  ),
  pendingAgentIds: read.needed(allOf(read.text)),
  failure: read.record<AddFailure>({
    agentIdentityId: read.id,
    code: read.textOrEmpty,
    recovery: read.needed(read.oneOf('retry', 'reconcile', 'blocked')),
  }),
});

/** Whether the answer names every agent once, and a reason if some are pending. */
function isWhole(result: DesktopRoomAgentAddResult, { agents }: DesktopRoomAgentAddRequest) {
  const { completed, pendingAgentIds, failure } = result;
  const answered = [...completed.map(({ agentIdentityId }) => agentIdentityId), ...pendingAgentIds];
  return (
    answered.length === agents.length &&
    agents.every(({ agentIdentityId }) => answered.includes(agentIdentityId)) &&
    (failure ? pendingAgentIds.includes(failure.agentIdentityId) : pendingAgentIds.length === 0)
  );
}

export async function addDesktopRoomAgents(
  request: DesktopRoomAgentAddRequest,
): Promise<DesktopRoomAgentAddResult> {
  const result = readAddition(await host.sync('room.agent.add', [request]));
  if (!result || !isWhole(result, request)) throw invalid(UNKNOWN_RESULT);
  return result;
}

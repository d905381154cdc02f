import { signedInId } from '@/desktop/host/events';
import { operationsOnce } from '@/desktop/host/operations/once';
import type { Operations } from '@/desktop/host/operations/operation';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { bindRoomAgent } from '@/rooms/agents/add/bindRoomAgent';
import { UNKNOWN_RESULT } from '@/rooms/agents/managedBinding';
import { publishMembersChange } from '@/rooms/agents/membershipNotice';
import { isAgentRunning } from '@/rooms/agents/participation/agentRun';
import { fetchRoomAgentSnapshot } from '@/rooms/agents/participation/fetchRoomAgentSnapshot';
import { type RoomAgentModeChange, serviceModes } from '@/rooms/agents/participation/modeChange';
import { restartRoomAgentSession } from '@/rooms/agents/participation/restartRoomAgentSession';
import { removeRoomAgent } from '@/rooms/agents/removeRoomAgent';
import { accountRoomAgentPorts, type RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import type { BoundRoomAgent } from '@/rooms/agents/untilBound';
import { ownAgentsOf } from '@/rooms/roomMemberRules';
import { resolveRoomPermissions } from '@/rooms/roomPermissions';
import { reachableDaemon } from '@/sync/account/askWhetherBusy';
import { engineRuntime } from '@/sync/account/engineRuntime';
import { ensureMachinesLoaded } from '@/sync/account/reloadMachines';
import { RelayCutOffError, RelayTimeoutError } from '@/sync/relay/connection/relayRequests';
import { RelayConnectionError } from '@/sync/relay/relayManager';

interface InRoom {
  roomId: string;
  agentIdentityId: string;
}

interface Target extends InRoom {
  /** A repeated request has the same id as the first. */
  operationId: string;
  memberId: string;
  bindingId: string;
  sessionId: string;
}

/** The phone's ports with `engineRuntime`: `accountRuntime` would send the requests back to this host. */
const accountPorts = (): RoomAgentPorts => ({
  ...accountRoomAgentPorts(signedInId() ?? ''),
  runtime: engineRuntime,
});

async function read(ports: RoomAgentPorts, { roomId, agentIdentityId }: InRoom) {
  const snapshot = await fetchRoomAgentSnapshot(ports, { roomId, agentIdentityId });
  if (!snapshot) throw new Error('room_agent_binding_unavailable');
  return snapshot;
}

async function setMode(change: RoomAgentModeChange) {
  const ports = accountPorts();
  await serviceModes(ports).save(change);
  return read(ports, change);
}

const runOnce = operationsOnce('room_agent_busy');

const once = <Outcome>(target: Target, act: () => Promise<Outcome>): Promise<Outcome> => {
  const { operationId, roomId, agentIdentityId } = target;
  return runOnce({ operationId, subject: `${roomId} ${agentIdentityId}` }, act);
};

/**
 * How often each restart was undone. The number is part of the id under which the next attempt creates a
 * session. Otherwise the attempt would get the session of the undone restart.
 */
const undoneRestarts = new Map<string, number>();

async function restart(target: Target) {
  const ports = accountPorts();
  const { operationId, roomId, agentIdentityId, bindingId, sessionId } = target;
  const { agent, session } = await read(ports, target);
  await ensureMachinesLoaded();
  // A restart is refused while the old session is running. If an earlier attempt got no answer, the agent
  // may already have the new session, which is allowed to run.
  if (session.id === sessionId && (await isAgentRunning(session, ports.runtime)))
    throw new Error('room_agent_session_running');
  if (!reachableDaemon(session)) throw new Error('room_agent_machine_offline');
  const tries = undoneRestarts.get(operationId) ?? 0;
  let failure = UNKNOWN_RESULT;
  try {
    const next = await restartRoomAgentSession(
      ports,
      { roomId, bindingId, agentIdentityId, previousKivoSessionId: sessionId },
      {
        agentName: agent.displayName,
        assignmentIntentId: [operationId, agentIdentityId, tries].join(':'),
        onDiscarded() {
          undoneRestarts.set(operationId, tries + 1);
          failure = 'room_agent_binding_unavailable';
        },
      },
    );
    publishMembersChange(roomId, target.memberId);
    return { previousSessionId: sessionId, session: next };
  } catch (error) {
    const known = ['room_agent_session_running', 'account_changed'];
    if (known.includes(errorMessage(error))) failure = errorMessage(error);
    else if (error instanceof RelayConnectionError) failure = 'room_agent_machine_offline';
    throw new Error(failure);
  }
}

async function remove({ roomId, memberId, agentIdentityId, sessionId }: Target) {
  const removal = { roomId, membershipId: memberId, agentId: agentIdentityId, sessionId };
  await removeRoomAgent(accountPorts(), removal);
  return { removed: true };
}

interface Addition {
  operationId: string;
  roomId: string;
  agents: { agentIdentityId: string; activationMode: RoomActivationMode }[];
}

async function boundAgentOf(
  ports: RoomAgentPorts,
  { id: memberId, ownBinding }: RoomMember,
): Promise<BoundRoomAgent | null> {
  const sessionId = ownBinding?.kivoSessionId;
  const binding = sessionId && (await ports.rooms.getSessionBinding(sessionId));
  return binding ? { sessionId, memberId, bindingId: binding.id } : null;
}

/** Whether the machine was asked to add an agent, and may still do this although its answer is missing. */
const mayStillJoin = (error: unknown): boolean =>
  error instanceof RelayTimeoutError ||
  error instanceof RelayCutOffError ||
  errorMessage(error) === UNKNOWN_RESULT;

/**
 * What the window can do after an error. "blocked": nothing, because the person can't access the
 * room any more. "reconcile": read the state again, because the outcome is unknown.
 */
const recoveryAfter = (error: unknown): 'retry' | 'reconcile' | 'blocked' => {
  if (isRefusal(error, 'FORBIDDEN') || isRefusal(error, 'NOT_FOUND')) return 'blocked';
  return mayStillJoin(error) ? 'reconcile' : 'retry';
};

/** Adds one agent after the other until one fails. Agents that are already in the room count as added. */
async function add({ operationId, roomId, agents }: Addition) {
  const ports = accountPorts();
  const completed: (BoundRoomAgent & { agentIdentityId: string })[] = [];
  const pending = () =>
    agents
      .map(({ agentIdentityId }) => agentIdentityId)
      .filter((id) => !completed.some((agent) => agent.agentIdentityId === id));
  for (const agent of agents) {
    const { agentIdentityId } = agent;
    try {
      const [{ room }, members] = await Promise.all([
        ports.rooms.getRoom(roomId),
        ports.rooms.listMembers(roomId),
      ]);
      const { canAddAgent } = resolveRoomPermissions(room, members, ports.accountId);
      if (!canAddAgent) throw new Error('room_unavailable');
      const own = ownAgentsOf(members, ports.accountId);
      const member = own.find((candidate) => candidate.agentIdentityId === agentIdentityId);
      const assignmentIntentId = `${operationId}:${agentIdentityId}`;
      const bound =
        (member && (await boundAgentOf(ports, member))) ??
        (await bindRoomAgent(ports, { roomId, ...agent, assignmentIntentId }));
      completed.push({ agentIdentityId, ...bound });
      publishMembersChange(roomId, bound.memberId);
    } catch (error) {
      const failure = {
        agentIdentityId,
        code: errorMessage(error),
        recovery: recoveryAfter(error),
      };
      return { completed, pendingAgentIds: pending(), failure };
    }
  }
  return { completed, pendingAgentIds: pending() };
}

export const roomAgentCommands: Operations = {
  'room.agent.get': (agent: InRoom) => read(accountPorts(), agent),
  'room.agent.setMode': setMode,
  'room.agent.restart': (target: Target) => once(target, () => restart(target)),
  'room.agent.remove': (target: Target) => once(target, () => remove(target)),
  'room.agent.add': add,
};

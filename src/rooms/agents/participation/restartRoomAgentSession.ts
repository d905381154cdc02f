import { MachineRefusal, payloadOf, wasNotSent } from '@/model/machine/machineAnswer';
import type { Session } from '@/model/session/session';
import { getNetworkReport } from '@/platform/network';
import { onNetworkReturn } from '@/platform/onNetworkReturn';
import { assertSameAccount } from '@/rooms/agents/assertSameAccount';
import { BINDING_TIMEOUTS, newAssignmentIntentId } from '@/rooms/agents/managedBinding';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { leaveRoomBy } from '@/rooms/agents/roomExit';
import { untilBound } from '@/rooms/agents/untilBound';
import { keepSession } from '@/sync/account/keepSession';

interface Restart {
  roomId: string;
  bindingId: string;
  agentIdentityId: string;
  previousKivoSessionId: string;
}

interface RestartOptions {
  /** The title of the dialog that says what may still run in the old session. */
  agentName: string;
  /** The idempotency key: a repeated restart with the same key gets the same new session. */
  assignmentIntentId?: string;
  /** Called when the restart has certainly failed and its new session was deleted. */
  onDiscarded?(): void;
}

/**
 * Restarts an agent in a room: the agent's machine binds a new session to the room in place of the old
 * one. Resolves to the new session. One of the two sessions is deleted only if the other is certainly bound:
 *
 *     accepted, or the service has the new binding ──▶ the old session is deleted, and its work ends (`roomExit.ts`)
 *     refused, or the request was never sent ────────▶ the new session is deleted
 *     no answer, and the service has no new binding ─▶ both stay: the machine may still bind the new one
 *     failed, and the service can't be asked either ─▶ both stay: the new one may be bound
 */
export async function restartRoomAgentSession(
  ports: RoomAgentPorts,
  restart: Restart,
  options: RestartOptions,
): Promise<Session> {
  const { roomId, agentIdentityId, previousKivoSessionId } = restart;
  const {
    agentName,
    assignmentIntentId = newAssignmentIntentId(roomId, agentIdentityId, 'restart'),
    onDiscarded,
  } = options;
  const { runtime } = ports;
  const session = await ports.agents.createRoomSession(agentIdentityId, assignmentIntentId);
  /** If the device is offline, the new session is deleted as soon as there is a network again. */
  const discard = async () => {
    if (!ports.isSignedIn()) return;
    await runtime.deleteSession(session.id, 'none').catch(async () => {
      if ((await getNetworkReport().catch(() => null))?.isConnected !== false) return;
      const stopWaiting = onNetworkReturn(() => {
        stopWaiting();
        void discard();
      });
    });
  };

  let isSent = false;
  try {
    assertSameAccount(ports);
    await keepSession(session, runtime);
    assertSameAccount(ports);
    isSent = true;
    const request = { ...restart, kivoSessionId: session.id, assignmentIntentId };
    const bind = () =>
      untilBound(ports, request, async (send) => {
        const answer = await send(
          session.machineId,
          'room.agent.restart-managed',
          { ...request, agentType: session.agentType },
          BINDING_TIMEOUTS,
        );
        return payloadOf(answer, 'managed_agent_restart_failed');
      });
    await leaveRoomBy([{ sessionId: previousKivoSessionId, agentName }], bind, {
      startsOver: true,
    });
  } catch (error) {
    if (!isSent || error instanceof MachineRefusal || wasNotSent(error)) {
      await discard();
      onDiscarded?.();
    }
    throw error;
  }
  return session;
}

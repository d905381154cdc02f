import { MachineRefusal, payloadOf } from '@/model/machine/machineAnswer';
import type { Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { assertSameAccount } from '@/rooms/agents/assertSameAccount';
import { BINDING_TIMEOUTS, newAssignmentIntentId } from '@/rooms/agents/managedBinding';
import type { RoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { untilBound } from '@/rooms/agents/untilBound';
import { RelayConnectionError } from '@/sync/relay/relayManager';

interface Restart {
  roomId: string;
  bindingId: string;
  agentIdentityId: string;
  previousKivoSessionId: string;
}

interface RestartOptions {
  /** The same one gets a repeated restart the same new session. */
  assignmentIntentId?: string;
  /** The restart has surely not happened, and its new session is gone. */
  onTakenBack?(): void;
}

/**
 * Has the agent's machine move its binding to a new session, and gives that. A session is deleted
 * only when the other is known to be the bound one:
 *
 *     accepted, or the service shows the new one bound ─▶ the old one goes
 *     refused, or the request never left ───────────────▶ the new one goes
 *     no answer, and the service shows nothing new ─────▶ both stay; the machine may yet move
 *     failed, and the service cannot be asked ──────────▶ both stay; an earlier try may have moved
 */
export async function restartRoomAgentSession(
  ports: RoomAgentPorts,
  restart: Restart,
  options: RestartOptions = {},
): Promise<Session> {
  const { roomId, agentIdentityId } = restart;
  const {
    assignmentIntentId = newAssignmentIntentId(roomId, agentIdentityId, 'restart'),
    onTakenBack,
  } = options;
  const { runtime } = ports;
  const discard = async (sessionId: string) => {
    if (ports.isSignedIn()) await runtime.deleteSession(sessionId, 'none').catch(() => {});
  };

  const session = await ports.agents.createRoomSession(agentIdentityId, assignmentIntentId);
  let isSent = false;
  try {
    assertSameAccount(ports);
    useSessionsStore.getState().upsertSession(session);
    await runtime.persistSession(session);
    assertSameAccount(ports);
    isSent = true;
    const request = { ...restart, kivoSessionId: session.id, assignmentIntentId };
    await untilBound(ports, request, async () => {
      const answer = await runtime.requestMachine(
        session.machineId,
        'room.agent.restart-managed',
        { ...request, agentType: session.agentType },
        BINDING_TIMEOUTS,
      );
      return payloadOf(answer, 'managed_agent_restart_failed');
    });
  } catch (error) {
    if (!isSent || error instanceof MachineRefusal || error instanceof RelayConnectionError) {
      await discard(session.id);
      onTakenBack?.();
    }
    throw error;
  }
  await discard(restart.previousKivoSessionId);
  return session;
}

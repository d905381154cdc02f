import { useSessionsStore } from '@/model/stores/sessionsStore';
import { removeRoomMember } from '@/rooms/settings/roomChanges';
import { assertSameAccount } from './assertSameAccount';
import { publishMembersChange } from './membershipNotice';
import type { RoomAgentPorts } from './roomAgentPorts';

interface Removal {
  roomId: string;
  membershipId: string;
  agentId?: string;
  /** The agent's session in the room. It leaves the phone, and stays at the service. */
  sessionId?: string;
}

/**
 * Takes one's own agent out of a room. Once the service has done so, only a change of account stops
 * the rest: the service's own event may well have emptied the screen that asked.
 */
export async function removeRoomAgent(ports: RoomAgentPorts, removal: Removal): Promise<void> {
  const { roomId, membershipId } = removal;
  assertSameAccount(ports);
  await removeRoomMember(ports.rooms, roomId, membershipId);
  await forgetSession(ports, removal).catch(() => {});
  assertSameAccount(ports);
  publishMembersChange(roomId, membershipId);
}

async function forgetSession(ports: RoomAgentPorts, { agentId, sessionId }: Removal) {
  const { accountId, local } = ports;
  if (!sessionId) return;
  assertSameAccount(ports);
  const agent = agentId ? await local.getAgent(accountId, agentId) : null;
  assertSameAccount(ports);
  if (agent) {
    const sessions = agent.sessions.filter(({ id }) => id !== sessionId);
    await local.upsertAgent(accountId, { ...agent, sessions });
    assertSameAccount(ports);
  }
  await local.deleteSession(sessionId);
  assertSameAccount(ports);
  useSessionsStore.getState().removeSession(sessionId);
}

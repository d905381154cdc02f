import { router } from 'expo-router';
import { agentHref } from '@/agents/agentRoutes';
import { addRoomAgentHref, RETURN_TO_ADDING } from '@/rooms/agents/roomAgentRoutes';

/** The room for which a new agent is made, as the parameters of its form tell it. */
export const roomOfNewAgent = (params: { returnTo?: unknown; roomId?: unknown }): string =>
  params.returnTo === RETURN_TO_ADDING && typeof params.roomId === 'string' ? params.roomId : '';

/** Where an agent's form leads when it was the first page to be opened. */
export function parentOfAgentForm({
  agentId,
  forRoomId,
}: {
  agentId?: string;
  forRoomId?: string;
}) {
  if (agentId) return agentHref(agentId);
  return forRoomId ? addRoomAgentHref(forRoomId) : '/(main)/agents';
}

/** A new agent is offered to the room for which it was made, or else shown. */
export function openNewAgent(agentId: string, forRoomId: string): void {
  if (forRoomId) router.dismissTo(addRoomAgentHref(forRoomId, agentId));
  else router.replace(agentHref(agentId));
}

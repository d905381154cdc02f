import { router } from 'expo-router';
import { agentHref } from '@/agents/agentRoutes';
import { addRoomAgentHref, RETURN_TO_ADDING } from '@/rooms/agents/roomAgentRoutes';

/** The room for which a new agent is created, or empty. Read from the parameters of the form's route. */
export const roomOfNewAgent = (params: { returnTo?: unknown; roomId?: unknown }): string =>
  params.returnTo === RETURN_TO_ADDING && typeof params.roomId === 'string' ? params.roomId : '';

/** The page to go back to if the form was opened directly by its address. */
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

/** Opens a new agent or, if it is for a room, the room's screen for adding agents. */
export function openNewAgent(agentId: string, forRoomId: string): void {
  if (forRoomId) router.dismissTo(addRoomAgentHref(forRoomId, agentId));
  else router.replace(agentHref(agentId));
}

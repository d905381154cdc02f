export const addRoomAgentHref = (roomId: string, createdAgentId?: string) => ({
  pathname: '/(main)/spaces/agent-add',
  params: { roomId, ...(createdAgentId && { createdAgentId }) },
});

/**
 * A value of the `returnTo` parameter of the form for a new agent: return to this screen and select
 * the new agent there.
 */
export const RETURN_TO_ADDING = 'room-agent-add';

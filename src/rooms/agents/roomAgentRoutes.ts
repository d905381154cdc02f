export const addRoomAgentHref = (roomId: string, createdAgentId?: string) => ({
  pathname: '/(main)/spaces/agent-add',
  params: { roomId, ...(createdAgentId && { createdAgentId }) },
});

/** Tells the form for a new agent, as its `returnTo`, to offer that agent to the room. */
export const RETURN_TO_ADDING = 'room-agent-add';

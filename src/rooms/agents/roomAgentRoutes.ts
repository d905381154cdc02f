export const addRoomAgentHref = (roomId: string, createdAgentId?: string) => ({
  pathname: '/(main)/spaces/agent-add',
  params: { roomId, ...(createdAgentId && { createdAgentId }) },
});

/** For `returnTo` of the form for a new agent: return here and select the new agent. */
export const RETURN_TO_ADDING = 'room-agent-add';

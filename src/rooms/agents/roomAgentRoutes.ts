export const addRoomAgentHref = (roomId: string, createdAgentId?: string) => ({
  pathname: '/(main)/spaces/agent-add',
  params: { roomId, ...(createdAgentId && { createdAgentId }) },
});

/** As `returnTo` of the form for a new agent: that agent is then offered to the room. */
export const RETURN_TO_ADDING = 'room-agent-add';

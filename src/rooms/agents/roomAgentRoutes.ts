export const addRoomAgentHref = (roomId: string, createdAgentId?: string) => ({
  pathname: '/(main)/spaces/agent-add',
  params: { roomId, ...(createdAgentId && { createdAgentId }) },
});

/**
 * The value of `returnTo` that makes the form for a new agent return to the screen for adding agents. This
 * screen then selects the new agent.
 */
export const RETURN_TO_ADDING = 'room-agent-add';

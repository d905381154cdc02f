export const agentHref = (agentId: string) => ({
  pathname: '/(main)/agents/[agentId]',
  params: { agentId },
});

/** The settings go back by themselves once a change is saved. */
export const editAgentHref = (agentId: string) => ({
  pathname: '/(main)/agents/[agentId]/settings',
  params: { agentId, returnAfterSave: '1' },
});

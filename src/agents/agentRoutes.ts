export const agentHref = (agentId: string) => ({
  pathname: '/(main)/agents/[agentId]',
  params: { agentId },
});

/** Opens the settings, which close by themselves after saving. */
export const editAgentHref = (agentId: string) => ({
  pathname: '/(main)/agents/[agentId]/settings',
  params: { agentId, returnAfterSave: '1' },
});

export const machineHref = (machineId: string) => ({
  pathname: '/(main)/machine/[machineId]',
  params: { machineId },
});

export const machineAgentsHref = (machineId: string) => ({
  pathname: '/(main)/machine-agents',
  params: { machineId },
});

export const machineSharingHref = (machineId: string) => ({
  pathname: '/(main)/machine-sharing',
  params: { machineId },
});

import { getAgentDisplayName } from '@/model/agent/agentDisplay';

/** Only forward slashes separate, and a path that ends in one is shown whole. */
export function getDirLabel(workDir: string, homeLabel: string): string {
  if (workDir === '~') return homeLabel;
  return workDir.slice(workDir.lastIndexOf('/') + 1) || workDir;
}

/** The name of an agent type, whatever a machine calls it. */
export const getAgentLaunchLabel = (agentType: string): string => getAgentDisplayName(agentType);

import { getAgentDisplayName } from '@/model/agent/agentDisplay';

/** The part after the last forward slash. A path that ends in a slash is returned whole. */
export function getDirLabel(workDir: string, homeLabel: string): string {
  if (workDir === '~') return homeLabel;
  return workDir.slice(workDir.lastIndexOf('/') + 1) || workDir;
}

/** The name of an agent type. A name that the machine has given the agent is ignored. */
export const getAgentLaunchLabel = (agentType: string): string => getAgentDisplayName(agentType);

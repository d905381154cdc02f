import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { groupSessionsIntoProjects, sortProjects } from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';

/** A project, as a place for an agent and a guess at its runtime. */
export interface AgentWorkspaceProject {
  machineId: string;
  workDir: string;
  agentType: string | null;
  modelId: string | null;
}

/** What the form has to choose from. */
export interface FormSurroundings {
  machines: readonly Machine[];
  /** The one used last comes first. */
  projects: readonly AgentWorkspaceProject[];
}

export const machineOf = ({ machines }: FormSurroundings, machineId: string) =>
  machines.find(({ id }) => id === machineId);

export const projectsOn = ({ projects }: FormSurroundings, machineId: string) =>
  projects.filter((project) => project.machineId === machineId);

/** The item, where there is just one. */
export const onlyOf = <Item>(items: readonly Item[]): Item | undefined =>
  items.length === 1 ? items[0] : undefined;

/** On the phone: the account's projects, each with its own defaults or what was last used in it. */
export const getAgentWorkspaceProjects = (
  sessions: readonly Session[],
  projectRecords: readonly Project[],
): AgentWorkspaceProject[] =>
  sortProjects(groupSessionsIntoProjects(sessions, projectRecords)).map((group) => ({
    machineId: group.machineId,
    workDir: group.workDir,
    agentType: group.defaultAgentType ?? (group.sessionCount > 0 ? group.latestAgentType : null),
    modelId: group.defaultAgentType ? group.defaultModelId : group.latestModelId,
  }));

/** On the desktop: the places in which the account works, each with what it last worked with there. */
export function desktopAgentProjects(sessions: readonly Session[]): AgentWorkspaceProject[] {
  const projects = new Map<string, AgentWorkspaceProject>();
  for (const { status, canManage, machineId, workDir, agentType, modelId = null } of sessions) {
    const place = `${machineId}\0${workDir}`;
    if (status !== 'active' || canManage === false || projects.has(place)) continue;
    projects.set(place, { machineId, workDir, agentType, modelId });
  }
  return [...projects.values()];
}

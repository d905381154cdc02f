import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { groupSessionsIntoProjects, sortProjects } from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';

/** A project as a suggestion for an agent's machine, folder, runtime and model. */
export interface AgentWorkspaceProject {
  machineId: string;
  workDir: string;
  agentType: string | null;
  modelId: string | null;
}

/** The machines and projects that the form offers. */
export interface AvailablePlaces {
  machines: readonly Machine[];
  /** The last used project comes first. */
  projects: readonly AgentWorkspaceProject[];
  /** Whether the service still has to send some of the lists. The last used project may then be missing. */
  areIncomplete?: boolean;
}

export const machineOf = ({ machines }: AvailablePlaces, machineId: string) =>
  machines.find(({ id }) => id === machineId);

export const projectsOn = ({ projects }: AvailablePlaces, machineId: string) =>
  projects.filter((project) => project.machineId === machineId);

/** The only item; undefined if there are none or several. */
export const onlyOf = <Item>(items: readonly Item[]): Item | undefined =>
  items.length === 1 ? items[0] : undefined;

/** The phone's suggestions: the account's projects with their default or last used agent. */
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

/** The desktop's suggestions: the folders of the account's sessions, with the last used agent. */
export function desktopAgentProjects(sessions: readonly Session[]): AgentWorkspaceProject[] {
  const projects = new Map<string, AgentWorkspaceProject>();
  for (const { status, canManage, machineId, workDir, agentType, modelId = null } of sessions) {
    const place = `${machineId}\0${workDir}`;
    if (status !== 'active' || canManage === false || projects.has(place)) continue;
    projects.set(place, { machineId, workDir, agentType, modelId });
  }
  return [...projects.values()];
}

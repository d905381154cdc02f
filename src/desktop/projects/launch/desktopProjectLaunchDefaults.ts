import { getProjectDirName, type ProjectGroup } from '@/model/project/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';

/** The project's own choice of agent and model, or else that of its latest session. */
export const desktopProjectLaunchDefaults = (
  project: ProjectGroup,
): Pick<ProjectLaunchContext, 'preferredAgentType' | 'preferredModelId'> =>
  project.defaultAgentType
    ? { preferredAgentType: project.defaultAgentType, preferredModelId: project.defaultModelId }
    : { preferredAgentType: project.latestAgentType, preferredModelId: project.latestModelId };

/** What a new conversation in the project starts from. */
export function desktopLaunchContext(project: ProjectGroup): ProjectLaunchContext {
  const { machineId, machineName, workDir } = project;
  return {
    ...{ machineId, machineName, workDir },
    projectName: project.dirName || getProjectDirName(workDir),
    ...desktopProjectLaunchDefaults(project),
  };
}

import type { ProjectGroup } from '@/model/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';

/** The project's own choice of agent and model, or else that of its latest session. */
export const desktopProjectLaunchDefaults = (
  project: ProjectGroup,
): Pick<ProjectLaunchContext, 'preferredAgentType' | 'preferredModelId'> =>
  project.defaultAgentType
    ? { preferredAgentType: project.defaultAgentType, preferredModelId: project.defaultModelId }
    : { preferredAgentType: project.latestAgentType, preferredModelId: project.latestModelId };

import { getProjectDirName, type ProjectGroup } from '@/model/project/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { desktopProjectLaunchDefaults } from '@/projects/launch/launchRules';

/** What a new conversation in the project starts from. */
export const desktopLaunchContext = (project: ProjectGroup): ProjectLaunchContext => ({
  machineId: project.machineId,
  machineName: project.machineName,
  workDir: project.workDir,
  projectName: project.dirName || getProjectDirName(project.workDir),
  ...desktopProjectLaunchDefaults(project),
});

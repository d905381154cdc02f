import { getProjectDirName, type ProjectGroup } from '@/model/project/projectGroups';
import type { ProjectLaunchContext } from '@/model/stores/sheetsStore';
import { desktopProjectLaunchDefaults } from '@/projects/launch/launchRules';

/** What the launch dialog of a project needs to know: the project's details and defaults. */
export const desktopLaunchContext = (project: ProjectGroup): ProjectLaunchContext => ({
  machineId: project.machineId,
  machineName: project.machineName,
  workDir: project.workDir,
  projectName: project.dirName || getProjectDirName(project.workDir),
  ...desktopProjectLaunchDefaults(project),
});

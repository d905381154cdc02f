import type { Machine } from '@/model/machine/machine';
import { getProjectDisplayName, type ProjectGroup } from '@/model/project/projectGroups';

type NamedProject = Parameters<typeof getProjectDisplayName>[0];

/** The machine's own name counts; the project may know it by an older one. */
export const machineNameOf = (
  project: Pick<ProjectGroup, 'machineName'>,
  machine: Pick<Machine, 'name'> | undefined,
): string => machine?.name.trim() || project.machineName;

/** Lists name the machine only where the account has several. */
export const projectTitle = (project: NamedProject, machineCount: number): string =>
  getProjectDisplayName(project, { showMachineName: machineCount > 1 });

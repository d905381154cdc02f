import { type ProjectGroup, sortProjects } from '@/model/project/projectGroups';
import { toMs } from '@/model/text/time';

// The order of projects on each surface. Both start from the order of `sortProjects`: the latest
// activity first.

/** The phone: pinned projects first, the latest pin on top; then the others, machine by machine. */
export function orderMobileProjects<Project extends { machineId: string }>(
  projects: readonly Project[],
  machineIds: readonly string[],
  pinnedAtOf: (project: Project) => string | null | undefined,
): Project[] {
  const pinned: { project: Project; at: number }[] = [];
  // Projects of machines that are not in `machineIds` come last.
  const byMachine = new Map(machineIds.map((id): [string, Project[]] => [id, []]));
  for (const project of projects) {
    const at = toMs(pinnedAtOf(project));
    const others = byMachine.get(project.machineId);
    if (at > 0) pinned.push({ project, at });
    else if (others) others.push(project);
    else byMachine.set(project.machineId, [project]);
  }
  pinned.sort((a, b) => b.at - a.at);
  return [...pinned.map(({ project }) => project), ...[...byMachine.values()].flat()];
}

/** The desktop: pinned projects first, then the others. The order doesn't depend on the machines. */
export const orderDesktopProjects = (
  projects: readonly ProjectGroup[],
  isPinned: (projectKey: string) => boolean,
): ProjectGroup[] => sortProjects(projects, { isPinned: ({ key }) => isPinned(key) });

/*
 * Answers the project commands: deleting a project, getting the project for a folder on a machine,
 * and matching projects written with "~" to those with the full path. The matching reads the
 * machines and projects from the stores, asks the online machines for the full paths, and reports
 * the pairs without changing any project.
 */
import type { Operations } from '@/desktop/host/operations/operation';
import type { Project } from '@/model/project/project';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { createProjectAt } from '@/projects/createProjectAt';
import type { ProjectAlias } from '@/projects/projectAliases';
import { isHomeDirectoryAlias, resolveProjectDirectory } from '@/projects/projectDirectory';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import { engineRuntime } from '@/sync/account/engineRuntime';

/**
 * An "alias" is a project whose folder is written with "~". Finds the project that has the full path of the
 * same folder. Returns null if there is none, or if the machine does not answer.
 */
async function resolveAlias(alias: Project): Promise<ProjectAlias | null> {
  const { id: aliasId, machineId, workDir: aliasWorkDir } = alias;
  const workDir = await resolveProjectDirectory(machineId, aliasWorkDir, engineRuntime).catch(
    () => null,
  );
  // Both the machine and the path must match, because the same path on another machine is another
  // folder. If "~/app" on machine `m1` resolves to "/home/u/app", only a project of `m1` with
  // exactly that `workDir` is found.
  const fullProject = useProjectsStore
    .getState()
    .projects.find((project) => project.machineId === machineId && project.workDir === workDir);
  return fullProject
    ? { aliasId, machineId, aliasWorkDir, projectId: fullProject.id, workDir: fullProject.workDir }
    : null;
}

export const projectCommands: Operations = {
  'project.delete': (projectId: string) => engineRuntime.deleteProject(projectId),

  async 'project.canonicalize'({ machineId, workDir }: { machineId: string; workDir: string }) {
    const clients = { runtime: engineRuntime, client: machineAccountClient };
    const project = await createProjectAt(machineId, workDir, clients);
    if (!project) throw new Error('The account has changed');
    return { project };
  },

  async 'project.resolveAliases'() {
    // Only machines that are online are asked, so the answer can leave out aliases on the others.
    const online = new Set(
      useMachinesStore.getState().machines.flatMap(({ id, online }) => (online ? [id] : [])),
    );
    const aliases = useProjectsStore
      .getState()
      .projects.filter(
        ({ machineId, workDir }) => online.has(machineId) && isHomeDirectoryAlias(workDir),
      );
    // `resolveAlias` turns a failed path request into null, so one silent machine doesn't make the
    // whole command fail.
    const resolved = await Promise.all(aliases.map(resolveAlias));
    return { aliases: resolved.filter((alias) => alias !== null) };
  },
};

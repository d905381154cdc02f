import type { Project } from '@/model/project/project';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import {
  type DirectoryRuntime,
  isHomeDirectoryAlias,
  refuseMissingFolder,
  resolveProjectDirectory,
} from './projectDirectory';

export interface ProjectCreationCalls {
  runtime: DirectoryRuntime & Pick<typeof accountRuntime, 'persistProject'>;
  client: { createProject(machineId: string, workDir: string): Promise<Project> };
}

const signedInId = () => useAuthStore.getState().user?.id;

/**
 * Creates the project of a directory under its absolute path, stores it and adds it to the lists. Returns
 * null if the account has changed in the meantime, or if `isWanted` is false before the service is asked.
 */
export async function createProjectAt(
  machineId: string,
  directory: string,
  { runtime, client }: ProjectCreationCalls,
  isWanted = () => true,
): Promise<Project | null> {
  const accountId = signedInId();
  const workDir = await resolveProjectDirectory(machineId, directory, runtime);
  if (!isHomeDirectoryAlias(directory)) await refuseMissingFolder(machineId, workDir, runtime);
  if (signedInId() !== accountId || !isWanted()) return null;
  const project = await client.createProject(machineId, workDir);
  if (signedInId() !== accountId) return null;
  useProjectsStore.getState().upsertProject(project);
  await runtime.persistProject(project);
  return project;
}

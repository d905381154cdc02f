import type { Project } from '@/model/project/project';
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
 * Creates a project for a folder under its absolute path, stores the project and adds it to the lists.
 * Returns null if another account has signed in meanwhile, or if `isWanted` returns false right before the
 * service is asked.
 */
export async function createProjectAt(
  machineId: string,
  directory: string,
  { runtime, client }: ProjectCreationCalls,
  isWanted = () => true,
): Promise<Project | null> {
  const accountId = signedInId();
  const workDir = await resolveProjectDirectory(machineId, directory, runtime);
  // For "~" and "~/…", the machine has just confirmed that the folder exists.
  if (!isHomeDirectoryAlias(directory)) await refuseMissingFolder(machineId, workDir, runtime);
  if (signedInId() !== accountId || !isWanted()) return null;
  const project = await client.createProject(machineId, workDir);
  if (signedInId() !== accountId) return null;
  await runtime.persistProject(project);
  return project;
}

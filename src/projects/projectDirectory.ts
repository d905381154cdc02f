import { isMissingPath } from '@/model/machine/isMissingPath';
import { MachineRefusal, payloadOf } from '@/model/machine/machineAnswer';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { type MachineObserver, observeMachine } from '@/sync/account/observeMachine';

export type DirectoryRuntime = MachineObserver & Pick<typeof accountRuntime, 'requestMachine'>;

/** "~" and paths below it. "~name" is the home folder of another user, and doesn't count. */
export const isHomeDirectoryAlias = (directory: string): boolean =>
  /^~(?:$|[\\/])/.test(directory.trim());

/** For paths of Unix and Windows. "C:" alone isn't a folder. */
export const isAbsolutePath = (path: string): boolean => /^(?:\/|[a-z]:[\\/]|\\\\)/i.test(path);

const LISTING_TIMEOUTS = { connectTimeoutMs: 5000, responseTimeoutMs: 10_000 };

/**
 * Throws only if the machine answers that the folder doesn't exist. If the machine doesn't answer, the
 * folder is accepted.
 */
export async function refuseMissingFolder(
  machineId: string,
  directory: string,
  runtime: DirectoryRuntime,
): Promise<void> {
  const observation = observeMachine(machineId, runtime);
  try {
    payloadOf(
      await runtime.requestMachine(machineId, 'fs.ls', { path: directory }, LISTING_TIMEOUTS),
    );
  } catch (error) {
    if (error instanceof MachineRefusal && isMissingPath(error.message)) throw error;
  } finally {
    observation.release();
  }
}

/** Asks the machine for the absolute path of "~" or "~/…". Any other directory is returned as it is. */
export async function resolveProjectDirectory(
  machineId: string,
  directory: string,
  runtime: DirectoryRuntime,
): Promise<string> {
  const typed = directory.trim();
  if (!isHomeDirectoryAlias(typed)) return typed;
  const observation = observeMachine(machineId, runtime);
  try {
    if (!(await observation.isObserved)) throw new Error('Unable to connect to machine');
    const answer = await runtime.requestMachine(machineId, 'fs.ls', { path: typed });
    const { path } = payloadOf(answer, 'Unable to resolve project directory');
    if (typeof path === 'string' && isAbsolutePath(path)) return path;
    throw new Error('Machine returned an invalid project directory');
  } finally {
    observation.release();
  }
}

import { MachineRefusal, payloadOf } from '@/model/machine/machineAnswer';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { type MachineObserver, observeMachine } from '@/sync/account/observeMachine';

export type DirectoryRuntime = MachineObserver & Pick<typeof accountRuntime, 'requestMachine'>;

/** "~" and what lies under it; "~name" is somebody else's home. */
export const isHomeDirectoryAlias = (directory: string): boolean =>
  /^~(?:$|[\\/])/.test(directory.trim());

/** Whichever system the machine runs; "C:" alone names no folder. */
export const isAbsolutePath = (path: string): boolean => /^(?:\/|[a-z]:[\\/]|\\\\)/i.test(path);

const IS_MISSING =
  /\bENOENT\b|\bENOTDIR\b|no such file|not a directory|cannot find the (?:file|path) specified/i;
const LOOK = { connectTimeoutMs: 5000, responseTimeoutMs: 10_000 };

/** Fails only where the machine says that there is no such folder: one that is silent refuses none. */
export async function refuseMissingFolder(
  machineId: string,
  directory: string,
  runtime: DirectoryRuntime,
): Promise<void> {
  const observation = observeMachine(machineId, runtime);
  try {
    payloadOf(await runtime.requestMachine(machineId, 'fs.ls', { path: directory }, LOOK));
  } catch (error) {
    if (error instanceof MachineRefusal && IS_MISSING.test(error.message)) throw error;
  } finally {
    observation.release();
  }
}

/** Only the machine knows where its home is. Any other directory asks nobody. */
export async function resolveProjectDirectory(
  machineId: string,
  directory: string,
  runtime: DirectoryRuntime,
): Promise<string> {
  const typed = directory.trim();
  if (!isHomeDirectoryAlias(typed)) return typed;
  const observation = observeMachine(machineId, runtime);
  try {
    if (!(await observation.held)) throw new Error('Unable to connect to machine');
    const answer = await runtime.requestMachine(machineId, 'fs.ls', { path: typed });
    const { path } = payloadOf(answer, 'Unable to resolve project directory');
    if (typeof path === 'string' && isAbsolutePath(path)) return path;
    throw new Error('Machine returned an invalid project directory');
  } finally {
    observation.release();
  }
}

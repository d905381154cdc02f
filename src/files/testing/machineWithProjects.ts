/*
 * Simulates a machine on a temporary folder. Requests pass through a mock to the lease code of the
 * local service, and errors thrown there come back as refusals. Tests can end all leases, replace
 * the mock's answers, and read which methods were called.
 */
import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import type { RequestProjectFs } from '@/files/project-fs/projectFsClient';
import {
  PROJECT_FS_CAPABILITY,
  type ProjectFsListParams,
  type ProjectFsReadParams,
} from '@/files/project-fs/projectFsProtocol';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { Files } from '../../../local-service/daemon/files';
import { ProjectLeases } from '../../../local-service/daemon/projectLeases';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import type { MachineError } from '../../../local-service/errors';

/** The machine of `machineWithProjects`, as the service lists it. */
export const machineRecord = (change: Partial<Machine> = {}) =>
  ({
    id: 'm',
    name: 'Studio',
    online: true,
    agentList: [],
    daemonInstallationId: 'daemon',
    sessionSyncCapabilities: [PROJECT_FS_CAPABILITY],
    ...change,
  }) as unknown as Machine;

/** The folder `id` of that machine, as the service lists it. */
export const projectRecord = (id: string) =>
  ({ id, machineId: 'm', workDir: `/home/${id}`, fileBrowserRef: id }) as Project;

/** A machine whose home folder contains these files. Each folder in it is a project. */
export async function machineWithProjects(files: Record<string, Uint8Array | string>) {
  // The system's temporary folder can lie behind a symbolic link, as on macOS. Resolving it makes
  // `home` the real path.
  const home = await realpath(await mkdtemp(join(tmpdir(), 'projects-')));
  // Registered before the files are written, so the folder is removed even if writing fails.
  onTestFinished(() => rm(home, { recursive: true }));
  await writeFiles(home, files);
  const leases = new ProjectLeases(new Files(home));
  const request = vi.fn<RequestProjectFs>(async (_machineId, method, params) => {
    // One type for the parameters of all methods; each answer below passes them on to its own
    // method.
    const asked = params as unknown as ProjectFsReadParams & ProjectFsListParams;
    // Functions, so that only the requested method runs.
    const answers = {
      'project.fs.open': () => leases.open(asked, asked.projectRef),
      'project.fs.list': () => leases.list(asked),
      'project.fs.read': () => leases.read(asked),
      'project.fs.close': () => leases.close(asked),
    };
    try {
      // Awaited inside the `try`, so that a rejected promise becomes a refusal as well.
      return { ok: true, payload: await answers[method]() };
    } catch (error) {
      return { ok: false, payload: (error as MachineError).payload };
    }
  });
  return {
    home,
    request,
    endLeases: () => leases.endAll(),
    /** The last words of the requests since the last call: "open", "list", "read" or "close". */
    asked() {
      // Turns "project.fs.read" into "read".
      const methods = request.mock.calls.map(([, method]) => method.split('.').at(-1));
      // Clears the recorded calls but keeps the implementation, so the machine goes on answering.
      request.mockClear();
      return methods;
    },
  };
}

/**
 * A refusal is an ordinary answer with `ok` false, not a rejected promise. Tests use this to
 * refuse requests that the leases would accept.
 */
export const refusal = (code: string, retryable = false) => ({
  ok: false,
  payload: { rejection: { code, retryable, requiredAction: 'none' } },
});

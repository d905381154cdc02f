import { expect, test, vi } from 'vitest';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { createProjectAt } from './createProjectAt';
import { aProject, fillStores, listing } from './testing/accountFixtures';

const refusal = (error: string) => async () => ({ ok: false, error }) as RelayResponseFrame;

test.each<[string, () => Promise<RelayResponseFrame>, boolean]>([
  ['is there', async () => listing('/srv/app'), true],
  ['is missing', refusal('no such file or directory'), false],
  ['is missing on Windows', refusal('The system cannot find the path specified.'), false],
  ['is a file', refusal("ENOTDIR: not a directory, scandir '/srv/app'"), false],
  ['may not be listed', refusal('EACCES: permission denied'), true],
  ['is on a machine that the service does not reach', refusal('machine_offline'), true],
  [
    'is on a machine that does not answer',
    () => Promise.reject(new Error('Request req_1 timed out')),
    true,
  ],
])('a folder that %s', async (_, answer, isMade) => {
  const runtime = fillStores({});
  runtime.requestMachine.mockImplementation(answer);
  const createProject = vi.fn(async (machineId: string, workDir: string) =>
    aProject(machineId, workDir),
  );
  const project = createProjectAt('X', ' /srv/app ', { runtime, client: { createProject } });
  if (isMade) expect(await project).toMatchObject({ workDir: '/srv/app' });
  else await expect(project).rejects.toThrow();
  expect(createProject).toHaveBeenCalledTimes(Number(isMade));
  expect(runtime.unobserveMachine).toHaveBeenCalledOnce();
});

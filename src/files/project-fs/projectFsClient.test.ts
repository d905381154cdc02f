import { randomBytes } from 'node:crypto';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import {
  machineRecord,
  machineWithProjects,
  projectRecord,
  refusal,
} from '@/files/testing/machineWithProjects';
import { startWorld } from '@/sync/testing/startWorld';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import { HOME } from '../../../local-service/server';
import { ProjectFsClient, type RequestProjectFs } from './projectFsClient';
import type { ProjectFsContext } from './resolveContext';

const context: ProjectFsContext = {
  accountId: 'me',
  machine: machineRecord(),
  project: projectRecord('app'),
};

const CHUNK = 1000;
async function textOf(client: ProjectFsClient, path: string): Promise<string> {
  const chunk = await client.read(path, 0, CHUNK);
  return Buffer.from(chunk.dataBase64, 'base64').toString();
}

const namesIn = (client: ProjectFsClient, path = '') =>
  client.getState().folders[path]?.entries.map(({ name }) => name);

/** A client that has listed the project `app` with these files. */
async function openClient(files: Record<string, string>) {
  const inApp = Object.entries(files).map(([path, text]) => [`app/${path}`, text]);
  const machine = await machineWithProjects(Object.fromEntries(inApp));
  const client = new ProjectFsClient(machine.request);
  client.setContext(context);
  await client.open();
  machine.asked();
  return { client, ...machine };
}

test('a project is listed and read through the service, and no path is sent', async () => {
  const { phone, service, control, addSession } = await startWorld();
  const bytes = randomBytes(2500);
  await writeFiles(service.folder, { 'project/src/a.bin': bytes });
  addSession('s');
  await phone.signIn();
  await phone.idle();
  const { accountRuntime, useMachinesStore, useProjectsStore } = phone.app;
  const client = new ProjectFsClient((...request) => accountRuntime.requestMachine(...request));
  client.setContext({
    accountId: 'me',
    machine: useMachinesStore.getState().machines.find(({ id }) => id === HOME.machineId) ?? null,
    project: useProjectsStore.getState().projects[0] ?? null,
  });

  await client.open();
  await client.list('/src');
  expect([namesIn(client), namesIn(client, '/src')]).toEqual([['src'], ['a.bin']]);
  const chunks: Buffer[] = [];
  for (let next: number | null = 0; next !== null; ) {
    const chunk = await client.read('/src/a.bin', next, CHUNK);
    chunks.push(Buffer.from(chunk.dataBase64, 'base64'));
    next = chunk.nextOffset;
  }
  expect(Buffer.concat(chunks)).toEqual(bytes);
  await client.close();
  expect(JSON.stringify(control.requests('project.fs.*'))).not.toContain(service.folder);
});

test('when the lease has ended, all requests share one new lease, and find their files by name', async () => {
  const many = Array.from({ length: 250 }, (_, at) => [`many/${1000 + at}.md`, `${at}`]);
  const { client, endLeases, asked, home } = await openClient({
    'src/deep/a.md': 'a',
    'b.md': 'b',
    ...Object.fromEntries(many),
  });
  await client.list('/src');
  await client.list('/src/deep');
  asked();
  endLeases();
  const files = ['/src/deep/a.md', '/b.md', '/many/1249.md'];
  const read = () => Promise.all(files.map((path) => textOf(client, path)));
  expect(await read()).toEqual(['a', 'b', '249']);
  expect(asked().filter((method) => method === 'open')).toHaveLength(1);
  expect(namesIn(client, '/src')).toEqual(['deep']);
  await read();
  expect(asked()).toEqual(['read', 'read', 'read']);

  await rename(join(home, 'app/b.md'), join(home, 'app/c.md'));
  await expect(textOf(client, '/b.md')).rejects.toMatchObject({ code: 'entry_not_found' });
  await rm(join(home, 'app'), { recursive: true });
  await expect(textOf(client, '/c.md')).rejects.toMatchObject({ code: 'project_not_found' });
});

test('a request is repeated only once', async () => {
  const { client, request, asked } = await openClient({ 'a.md': 'a' });
  const answer = request.getMockImplementation() ?? expect.fail();
  request.mockImplementation((machineId, method, params) =>
    method === 'project.fs.read'
      ? Promise.resolve(refusal('handle_invalid'))
      : answer(machineId, method, params),
  );
  await expect(textOf(client, '/a.md')).rejects.toMatchObject({ code: 'handle_invalid' });
  expect(asked()).toEqual(['read', 'open', 'read']);
});

test.each<[string, Partial<ProjectFsContext>, string]>([
  ['nobody', { accountId: null }, 'unavailable'],
  ['a project of another machine', { machine: machineRecord({ id: 'other' }) }, 'unavailable'],
  [
    'a path in place of a reference',
    { project: { machineId: 'm', fileBrowserRef: '/home/me' } },
    'unavailable',
  ],
  ['an old machine', { machine: machineRecord({ sessionSyncCapabilities: [] }) }, 'unavailable'],
  [
    'a machine without identity',
    { machine: machineRecord({ daemonInstallationId: undefined }) },
    'unavailable',
  ],
  [
    'a machine that may only be viewed',
    { machine: machineRecord({ role: 'granted', permission: 'view' }) },
    'permission_denied',
  ],
  ['an offline machine', { machine: machineRecord({ online: false }) }, 'offline'],
])('no request is sent for %s', async (_, change, availability) => {
  const send = vi.fn<RequestProjectFs>();
  const client = new ProjectFsClient(send);
  client.setContext({ ...context, ...change });
  await expect(client.open()).rejects.toThrow();
  expect(client.getState()).toMatchObject({ availability });
  expect(send).not.toHaveBeenCalled();
});

test.each<[string, (page: object) => object | null, string, string]>([
  ['another cursor', (page) => ({ ...page, cursor: 5 }), 'protocol_error', 'ready'],
  ['another lease', (page) => ({ ...page, leaseId: 'x' }), 'protocol_error', 'ready'],
  [
    'a page that is followed by itself',
    (page) => ({ ...page, nextCursor: 0 }),
    'protocol_error',
    'ready',
  ],
  ['no answer', () => null, 'machine_offline', 'offline'],
])(
  '%s is a failure, after which the next request succeeds',
  async (_, change, code, availability) => {
    const { client, request } = await openClient({ 'src/a.md': 'a' });
    const answer = request.getMockImplementation() ?? expect.fail();
    request.mockImplementationOnce(async (...asked) => {
      const { payload } = await answer(...asked);
      const changed = change(payload as object);
      if (!changed) throw new Error('timeout');
      return { ok: true, payload: changed };
    });
    await expect(client.list('/src')).rejects.toMatchObject({ code });
    expect(client.getState()).toMatchObject({ availability });
    expect(namesIn(client)).toEqual(['src']);
    await client.list('/src');
    expect([client.getState().availability, namesIn(client, '/src')]).toEqual(['ready', ['a.md']]);
  },
);

test('an entry that two pages contain is listed once', async () => {
  const files = Array.from({ length: 201 }, (_, at) => [`${1000 + at}.md`, '']);
  const { client, home } = await openClient(Object.fromEntries(files));
  expect(namesIn(client)).toHaveLength(200);
  await writeFiles(home, { 'app/0.md': '' });
  await client.list('', client.getState().folders['']?.nextCursor ?? 0);
  expect(namesIn(client)?.slice(-2)).toEqual(['1199.md', '1200.md']);
});

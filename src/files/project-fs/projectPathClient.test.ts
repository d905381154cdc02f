/*
 * Runs the path-based client against a temporary folder on disk, with answers from the local
 * service's lease code behind a mocked request function. `openFolder` opens the project and then
 * empties the record of requests, so that each test sees only its own. The tests end leases,
 * change the context or replace single answers, and check which requests followed, what the caller
 * received and what stayed listed.
 */
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import {
  machineRecord,
  machineWithProjects,
  projectRecord,
  refusal,
} from '@/files/testing/machineWithProjects';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import { ProjectPathClient } from './projectPathClient';
import type { ProjectFsContext } from './resolveContext';

const context: ProjectFsContext = {
  accountId: 'me',
  authGeneration: 1,
  machine: machineRecord(),
  project: projectRecord('app'),
};

async function textOf(folder: ProjectPathClient, path: string): Promise<string> {
  // Reads a single chunk, which is enough for the few bytes in these files.
  const chunk = await folder.read(path, 0, 1000);
  return Buffer.from(chunk.dataBase64, 'base64').toString();
}

/**
 * Undefined for a folder that was never listed, as opposed to an empty array for an empty one.
 */
const namesIn = (folder: ProjectPathClient, path = '') =>
  folder.getState().folders[path]?.entries.map(({ name }) => name);

const failure = (code: string) => ({ detail: { code } });

/** The listed folder of the project `app`, which contains these files. */
async function openFolder(files: Record<string, string>) {
  const inApp = Object.entries(files).map(([path, text]) => [`app/${path}`, text]);
  const machine = await machineWithProjects(Object.fromEntries(inApp));
  const folder = new ProjectPathClient(machine.request, context);
  await folder.open();
  // Discards the "open" request of the line above.
  machine.asked();
  // Kept so that a test can replace the answers to some methods and pass the others on.
  const answer = machine.request.getMockImplementation() ?? expect.fail();
  return { folder, answer, ...machine };
}

test('when the lease has ended, all requests share one new lease, and find their files by name', async () => {
  // The names run from 1000.md to 1249.md and the contents from 0 to 249. A page holds 200
  // entries, so 1249.md is found only on the second page.
  const many = Array.from({ length: 250 }, (_, at) => [`many/${1000 + at}.md`, `${at}`]);
  const { folder, endLeases, asked, home } = await openFolder({
    'src/deep/a.md': 'a',
    'b.md': 'b',
    ...Object.fromEntries(many),
  });
  await folder.list('/src');
  await folder.list('/src/deep');
  asked();
  // The client is not told. It still holds the old lease and learns of its end only when a request
  // is refused.
  endLeases();
  const files = ['/src/deep/a.md', '/b.md', '/many/1249.md'];
  const read = () => Promise.all(files.map((path) => textOf(folder, path)));
  expect(await read()).toEqual(['a', 'b', '249']);
  expect(asked().filter((method) => method === 'open')).toHaveLength(1);
  expect(namesIn(folder, '/src')).toEqual(['deep']);
  await read();
  // The handles found by the first round are still valid, so nothing is opened or listed again.
  expect(asked()).toEqual(['read', 'read', 'read']);

  await rename(join(home, 'app/b.md'), join(home, 'app/c.md'));
  await expect(textOf(folder, '/b.md')).rejects.toMatchObject(failure('entry_not_found'));
  await rm(join(home, 'app'), { recursive: true });
  await expect(textOf(folder, '/c.md')).rejects.toMatchObject(failure('project_not_found'));
});

test('a refused request is repeated only once, and the requests that it interrupts still succeed', async () => {
  const { folder, answer, request, asked } = await openFolder({ 'a.md': 'a', 'src/b.md': 'b' });
  request.mockImplementation((machineId, method, params) =>
    method === 'project.fs.read'
      ? Promise.resolve(refusal('handle_invalid'))
      : answer(machineId, method, params),
  );
  await expect(textOf(folder, '/a.md')).rejects.toMatchObject(failure('handle_invalid'));
  // The first refusal leads to a new lease, whose first page already has the handle of a.md. The
  // second refusal goes to the caller.
  expect(asked()).toEqual(['read', 'open', 'read']);

  // Not awaited, so that the refused read ends the lease while this request is running. The client
  // drops the listing without a detail, and it is repeated under the new lease.
  const listing = folder.list('/src');
  await expect(textOf(folder, '/a.md')).rejects.toMatchObject(failure('handle_invalid'));
  await listing;
  expect(namesIn(folder, '/src')).toEqual(['b.md']);
});

test('a running request is repeated when the machine’s record changes, but not when the folder is no longer needed', async () => {
  const { folder, request, asked } = await openFolder({ 'a.md': 'a' });
  async function startReading() {
    // This answer never arrives, so the request runs until the client drops it. Only one call is
    // affected, and a repetition gets a real answer.
    request.mockReturnValueOnce(new Promise(() => {}));
    const text = textOf(folder, '/a.md');
    await vi.waitFor(() => expect(asked()).toEqual(['read']));
    // Wrapped in an object, because an async function that returned the promise itself would wait
    // for the text.
    return { text };
  }
  const reading = await startReading();
  // The daemon's id is part of the context key, so the change ends the running read.
  folder.setContext({ ...context, machine: machineRecord({ daemonInstallationId: 'newer' }) });
  expect(await reading.text).toBe('a');
  expect(asked()).toEqual(['open', 'read']);

  const dropped = await startReading();
  folder.dispose();
  await expect(dropped.text).rejects.toMatchObject({ kind: 'stale' });
  await expect(folder.open()).rejects.toMatchObject({ kind: 'stale' });
  expect(asked()).toEqual([]);
});

test.each([
  ['offline', machineRecord({ online: false }), 'machine_offline'],
  [
    'permission_denied',
    machineRecord({ role: 'granted', permission: 'view' }),
    'permission_denied',
  ],
  ['unavailable', machineRecord({ sessionSyncCapabilities: [] }), 'unavailable'],
])(
  'while a machine is "%s", what was listed stays, and nothing is requested',
  async (availability, machine, code) => {
    const { folder, asked } = await openFolder({ 'a.md': 'a' });
    folder.setContext({ ...context, machine });
    await expect(textOf(folder, '/a.md')).rejects.toMatchObject(failure(code));
    // The last value must be empty: the refusal comes from the client, before anything is sent.
    expect([folder.getState().availability, namesIn(folder), asked()]).toEqual([
      availability,
      ['a.md'],
      [],
    ]);
    folder.setContext(context);
    expect(await textOf(folder, '/a.md')).toBe('a');
  },
);

test.each([
  ['an invalid answer', { ok: true, payload: {} }, 'protocol_error', 'ready'],
  ['no answer', null, 'machine_offline', 'offline'],
])('after %s, the next request succeeds', async (_, answer, code, availability) => {
  const { folder, request } = await openFolder({ 'src/a.md': 'a' });
  // Both replacements apply to one request only, so the next one reaches the machine again.
  if (answer) request.mockResolvedValueOnce(answer);
  else request.mockRejectedValueOnce(new Error('timeout'));
  await expect(folder.list('/src')).rejects.toMatchObject(failure(code));
  expect([folder.getState().availability, namesIn(folder)]).toEqual([availability, ['src']]);
  // Either failure has dropped the lease. This request therefore creates a new client, whose
  // availability comes from the context again and not from the failure.
  await folder.list('/src');
  expect([folder.getState().availability, namesIn(folder, '/src')]).toEqual(['ready', ['a.md']]);
});

test('an entry that two pages contain is listed once', async () => {
  // One file more than fits on a page: 1000.md to 1200.md.
  const files = Array.from({ length: 201 }, (_, at) => [`${1000 + at}.md`, '']);
  const { folder, home } = await openFolder(Object.fromEntries(files));
  expect(namesIn(folder)).toHaveLength(200);
  // The new name sorts first and moves the others by one place. The page at cursor 200 now begins
  // with 1199.md, which the first page already contained, followed by 1200.md.
  await writeFiles(home, { 'app/0.md': '' });
  await folder.list('', folder.getState().folders['']?.nextCursor ?? 0);
  expect(namesIn(folder)?.slice(-2)).toEqual(['1199.md', '1200.md']);
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectTarget } from '@/desktop/files/projectClients';
import { createProjectFiles } from '@/desktop/files/projectFiles';
import { buildProjectFileSidebarRows } from '@/desktop/files/projectFilesUi';
import { PROJECT_FS_CAPABILITY } from '@/files/project-fs/projectFsProtocol';
import type { Machine } from '@/model/machine/machine';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { bytesToBase64 } from '@/model/text/base64';

const target: ProjectTarget = { projectId: 'p1', machineId: 'm1' };
const expiresAt = '2030-01-01T00:00:00.000Z';
const FILES: Record<string, Uint8Array> = {
  'notes.md': new TextEncoder().encode('# 笔记'),
  'photo.png': new Uint8Array(300_000).fill(7),
  'big.log': new Uint8Array(1),
};

const entries = [
  { kind: 'directory', handle: 'src', name: 'src' },
  ...Object.entries(FILES).map(([name, bytes]) => ({
    kind: 'file',
    handle: name,
    name,
    size: name === 'big.log' ? 30 * 1024 * 1024 : bytes.length,
  })),
];

let lease = 0;
/** The answer of a machine, unless a test replaces it. */
function answer(method: string, params: Record<string, unknown>) {
  const held = { leaseId: params.leaseId ?? `lease-${++lease}`, expiresAt };
  const page = (directoryHandle: unknown, listed: object[]) => ({
    ...held,
    directoryHandle,
    cursor: params.cursor ?? 0,
    nextCursor: null,
    entries: listed,
  });
  if (method === 'project.fs.open') {
    return { ...held, root: { handle: 'root-1', name: 'w' }, page: page('root-1', entries) };
  }
  if (method === 'project.fs.list') return page(params.directoryHandle, []);
  if (method === 'project.fs.close') return { ...held, closed: true };
  const whole = FILES[params.fileHandle as string] ?? new Uint8Array();
  const offset = params.offset as number;
  const bytes = whole.subarray(offset, offset + (params.limitBytes as number));
  const end = offset + bytes.length;
  return {
    ...held,
    fileHandle: params.fileHandle,
    offset,
    bytesRead: bytes.length,
    nextOffset: end < whole.length ? end : null,
    totalSize: whole.length,
    dataBase64: bytesToBase64(bytes),
  };
}

const machine = (change: Partial<Machine> = {}) =>
  ({
    id: 'm1',
    online: true,
    agentList: [],
    daemonInstallationId: 'd1',
    sessionSyncCapabilities: [PROJECT_FS_CAPABILITY],
    ...change,
  }) as unknown as Machine;

const settle = () => new Promise((resolve) => setTimeout(resolve, 5));
const request = vi.fn();
let accountId: string | null;
let tellAccount: () => void;
let files: ReturnType<typeof createProjectFiles>;

beforeEach(() => {
  accountId = 'u1';
  request.mockReset();
  request.mockImplementation(async (_machine, method, params) => ({
    ok: true,
    payload: answer(method, params),
  }));
  useMachinesStore.getState().setMachines([machine()]);
  useProjectsStore
    .getState()
    .setProjects([{ id: 'p1', machineId: 'm1', workDir: '/w', fileBrowserRef: 'ref-1' } as never]);
  files = createProjectFiles({
    request,
    accountId: () => accountId,
    subscribeAccount(listener) {
      tellAccount = listener;
      return () => {};
    },
    saveStream: vi.fn(),
    addressOf: () => 'blob:1',
    revoke: vi.fn(),
    focus: vi.fn(),
  });
  files.start();
});
afterEach(() => files.stop());

const methods = () => request.mock.calls.map(([, method]) => method);
const rows = () =>
  buildProjectFileSidebarRows('p1', files.getState().branches.p1).map((row) =>
    row.kind === 'entry' ? row.entry.name : row.kind === 'status' ? row.status : row.kind,
  );
const fileNamed = (name: string) => entries.find((entry) => entry.name === name) as never;

test('the project’s folder and each folder in it are requested only once', async () => {
  files.toggleFiles(target);
  await settle();
  expect(rows()).toEqual(['toggle', 'src', 'notes.md', 'photo.png', 'big.log']);
  for (let toggles = 0; toggles < 3; toggles += 1) {
    files.toggleDirectory(target, 'src');
    await settle();
  }
  expect(methods()).toEqual(['project.fs.open', 'project.fs.list']);
  expect(rows().slice(0, 3)).toEqual(['toggle', 'src', 'empty']);
});

test('text is shown as text, a picture from its bytes, and a file that is too large not at all', async () => {
  files.toggleFiles(target);
  await settle();
  await files.openFile(target, fileNamed('notes.md'));
  expect(files.getState().preview).toMatchObject({ content: '# 笔记', loading: false });
  await files.openFile(target, fileNamed('photo.png'));
  expect(files.getState().preview).toMatchObject({ content: null, data: 'blob:1' });
  const reads = methods().length;
  await files.openFile(target, fileNamed('big.log'));
  expect(methods()).toHaveLength(reads);
  expect(files.getState().preview?.error).toMatchObject({
    code: 'read_too_large',
    retryable: false,
  });
});

test('a file that was read before is shown at once, and then replaced by its newest version', async () => {
  files.toggleFiles(target);
  await settle();
  const shown: unknown[] = [];
  const open = async (change: () => void) => {
    await files.openFile(target, fileNamed('notes.md'));
    files.closePreview();
    shown.length = 0;
    change();
    const unsubscribe = files.subscribe(() => {
      const { preview } = files.getState();
      const now = preview?.error?.code ?? preview?.content;
      if (now && now !== shown.at(-1)) shown.push(now);
    });
    await files.openFile(target, fileNamed('notes.md'));
    unsubscribe();
    return shown;
  };
  const before = FILES['notes.md'] ?? expect.fail();
  expect(await open(() => {})).toEqual(['# 笔记']);
  expect(await open(() => (FILES['notes.md'] = new TextEncoder().encode('# new')))).toEqual([
    '# 笔记',
    '# new',
  ]);
  const refuse = (code: string, retryable: boolean) => () =>
    request.mockResolvedValueOnce({
      ok: false,
      payload: { rejection: { code, retryable, requiredAction: 'none' } },
    });
  expect(await open(refuse('io_error', true))).toEqual(['# new']);
  expect(await open(refuse('entry_not_found', false))).toEqual(['# new', 'entry_not_found']);
  FILES['notes.md'] = before;
});

test('a file that was read partly is read again from its first byte, because the parts may be of different versions', async () => {
  files.toggleFiles(target);
  await settle();
  const file = { kind: 'file', handle: 'long.txt', name: 'long.txt' } as const;
  FILES['long.txt'] = new Uint8Array(300_000).fill(97);
  const read = request.getMockImplementation();
  request.mockImplementation(async (machineId, method, params) =>
    params.offset > 0
      ? {
          ok: false,
          payload: { rejection: { code: 'io_error', retryable: true, requiredAction: 'retry' } },
        }
      : read?.(machineId, method, params),
  );
  await files.openFile(target, file);
  expect(files.getState().preview?.error?.code).toBe('io_error');
  FILES['long.txt'] = new Uint8Array(300_000).fill(98);
  request.mockImplementation(read ?? expect.fail());
  files.retryPreview();
  await settle();
  expect(files.getState().preview?.content).toBe('b'.repeat(300_000));
});

test('if two files are opened quickly, the second one is shown', async () => {
  files.toggleFiles(target);
  await settle();
  const slow = files.openFile(target, fileNamed('notes.md'));
  await files.openFile(target, fileNamed('photo.png'));
  await slow;
  expect(files.getState().preview).toMatchObject({ filename: 'photo.png', data: 'blob:1' });
});

test('an open tree is loaded when its machine is online again; nothing is requested from a machine that the person may only view', async () => {
  useMachinesStore.getState().setMachines([machine({ online: false })]);
  files.toggleFiles(target);
  await settle();
  expect([rows(), methods()]).toEqual([['toggle', 'offline'], []]);
  useMachinesStore.getState().setMachines([machine()]);
  await settle();
  expect(rows()).toContain('notes.md');

  request.mockClear();
  useMachinesStore.getState().setMachines([machine({ role: 'granted', permission: 'view' })]);
  files.retry(target, 'root');
  await settle();
  expect([rows(), methods()]).toEqual([['toggle', 'permission'], []]);
});

test('when the lease expires, the open file closes, and the tree can be opened again', async () => {
  files.toggleFiles(target);
  await settle();
  await files.openFile(target, fileNamed('notes.md'));
  const rejection = { code: 'handle_expired', retryable: true, requiredAction: 'retry' };
  request.mockResolvedValueOnce({ ok: false, payload: { rejection } });
  files.toggleDirectory(target, 'src');
  await settle();
  expect(files.getState().preview).toBeNull();
  expect(rows()).toEqual(['toggle', 'error']);
  files.retry(target, 'root');
  await settle();
  expect(rows()).toContain('notes.md');
});

test('another account sees no files of the previous one, not even from a late answer', async () => {
  let late = (_: unknown) => {};
  request.mockImplementationOnce(() => new Promise((resolve) => (late = resolve)));
  files.toggleFiles(target);
  accountId = 'u2';
  tellAccount();
  late({ ok: true, payload: answer('project.fs.open', {}) });
  await settle();
  expect(files.getState()).toMatchObject({ branches: {}, preview: null, scopeGeneration: 1 });
});

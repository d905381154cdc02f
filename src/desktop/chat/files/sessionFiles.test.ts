import { beforeEach, expect, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import { delay } from '@/model/async/delay';
import { createSessionFiles } from './sessionFiles';

const scope = { accountId: 'u1', machineId: 'm1', sessionId: 's1', rootPath: '/code' };

type Request = Record<string, unknown> & { path: string; offset: number; limitBytes: number };

const contents: Record<string, Uint8Array> = {};
const names = Array.from({ length: 450 }, (_, at) => `file${at}`);
const ok = async (value: unknown) => ({ ok: true, value });
const refused = async (message: string, code?: string) => ({ ok: false, error: { message, code } });

const late = (answer: Promise<unknown>) => delay(20).then(() => answer);

const host = {
  list: vi.fn(({ path, cursor, limit }: Record<string, unknown>) => {
    const end = (cursor as number) + (limit as number);
    const page = names.slice(cursor as number, end);
    return ok({
      path: path === '~' ? '/home/me' : path,
      entries: page.map((name) => ({ name, path: `${path}/${name}`, isDir: false })),
      nextCursor: end < names.length ? end : null,
    });
  }),
  read: vi.fn(({ path, offset, limitBytes }: Request): Promise<unknown> => {
    const file = contents[path];
    if (!file) return refused('ENOENT');
    // The host may return less than was requested.
    const bytes = file.slice(offset, offset + Math.min(limitBytes, 200_000));
    const end = offset + bytes.length;
    const nextOffset = end < file.length ? end : null;
    return ok({ offset, bytes, totalSize: file.length, nextOffset });
  }),
  download: vi.fn((_: object): Promise<unknown> => ok({ canceled: true })),
  reveal: vi.fn((_: object): Promise<unknown> => ok(null)),
};

function openFiles(of = scope) {
  const files = createSessionFiles(of, i18n.t);
  return { files, preview: files.preview.getState };
}

const text = (length: number) => new Uint8Array(length).fill(97);
const file = (name: string) => ({ name, path: `/code/${name}` });

beforeEach(async () => {
  vi.clearAllMocks();
  vi.stubGlobal('vantorelDesktop', { sessionFiles: host });
  await i18n.changeLanguage('en');
});

test('a folder is listed in pages, and the person can’t go above the working directory', async () => {
  const { files } = openFiles();
  await files.start();
  for (const count of [200, 400, 450]) {
    await vi.waitFor(() => expect(files.getState().entries).toHaveLength(count));
    files.showMore();
  }
  expect(host.list.mock.calls.map(([{ cursor }]) => cursor)).toEqual([0, 200, 400]);
  expect(files.getState()).toMatchObject({ floor: '/code', nextCursor: null });

  const home = openFiles({ ...scope, rootPath: '' }).files;
  await home.start();
  expect(home.getState()).toMatchObject({ path: '/home/me', floor: '' });
});

test('after a failure the previous folder stays, and Retry requests the new one again', async () => {
  const { files } = openFiles();
  await files.start();
  host.list.mockReturnValueOnce(refused('disk is busy') as never);
  await files.list('/code/src');
  expect(files.getState()).toMatchObject({ path: '/code', listingError: 'disk is busy' });
  host.list.mockReturnValueOnce(refused('machine_offline', 'MACHINE_OFFLINE') as never);
  await files.retry();
  expect(files.getState().listingError).toBe('Machine is offline');
  await files.retry();
  expect(files.getState()).toMatchObject({ path: '/code/src', listingError: '' });
});

test.each([
  ['empty.txt', new Uint8Array(), { content: '' }],
  ['most.txt', text(524_288), { content: 'a'.repeat(524_288) }],
  ['more.txt', text(524_289), { error: 'File too large to preview (512.0 KB; max 512.0 KB)' }],
  ['more.png', text(600_000), { data: btoa('a'.repeat(600_000)) }],
  ['中文.txt', new TextEncoder().encode('你好'), { content: '你好' }],
  ['report.pdf', Uint8Array.of(0xc4, 0xe3), { data: 'xOM=' }],
  [
    'gbk.txt',
    Uint8Array.of(0xc4, 0xe3),
    { error: expect.stringMatching('Cannot preview'), isFinal: true },
  ],
])('%s is either shown completely or not at all', async (name, bytes, shown) => {
  contents[`/code/${name}`] = bytes;
  const { files, preview } = openFiles();
  await files.open(file(name));
  expect(preview()).toMatchObject({
    content: null,
    data: null,
    error: '',
    reading: false,
    ...shown,
  });
});

test.each([
  ['another size', { totalSize: 300_001 }],
  ['another place', { offset: 0 }],
  ['nothing more', { bytes: new Uint8Array(), nextOffset: 200_000 }],
  ['too early an end', { bytes: text(5), nextOffset: null }],
  ['no bytes', { bytes: 'aaaa' }],
])('if the second chunk has %s, no part of the file is shown', async (_, wrong) => {
  contents['/code/a.txt'] = text(300_000);
  const { files, preview } = openFiles();
  const second = { offset: 200_000, bytes: text(100_000), totalSize: 300_000, nextOffset: null };
  const read = host.read.getMockImplementation();
  host.read
    .mockImplementationOnce((request) => read?.(request) ?? ok(null))
    .mockReturnValueOnce(ok({ ...second, ...wrong }));
  await files.open(file('a.txt'));
  expect(preview()).toMatchObject({ content: null, error: expect.stringMatching('Unable') });
  await files.retry();
  expect(preview().content).toHaveLength(300_000);
});

test('a late answer for one file does not replace the file that was opened next', async () => {
  contents['/code/b.txt'] = text(1);
  const { files, preview } = openFiles();
  host.read.mockReturnValueOnce(late(refused('gone')));
  const first = files.open(file('a.txt'));
  await files.open(file('b.txt'));
  await first;
  expect(preview()).toMatchObject({ file: file('b.txt'), content: 'a', error: '' });
});

test('a link to a folder lists that folder, and a file stays visible while it is read again', async () => {
  const { files, preview } = openFiles();
  host.read.mockReturnValueOnce(refused('EISDIR: not a file'));
  await files.applyRequest({ id: 1, ...file('src') });
  expect([preview().file, files.getState().path]).toEqual([null, '/code/src']);

  contents['/code/a.txt'] = text(1);
  await files.applyRequest({ id: 2, ...file('a.txt'), line: 1 });
  contents['/code/a.txt'] = text(2);
  const again = files.update();
  expect(preview()).toMatchObject({ content: 'a', reading: true });
  await again;
  expect(preview()).toMatchObject({ content: 'aa', file: { line: 1 } });
});

test('a saved copy can be shown in its folder until another file opens; a cancelled save shows no notice', async () => {
  contents['/code/a.txt'] = text(1);
  const { files } = openFiles();
  const state = files.copy.getState;
  await files.open(file('a.txt'));
  await files.download();
  expect(state()).toMatchObject({ saved: null, notice: null, downloading: false });

  host.download.mockReturnValueOnce(ok({ canceled: false, name: 'b.txt', handle: 7 }));
  await files.download();
  expect(host.download).toHaveBeenLastCalledWith({ ...scope, path: '/code/a.txt', name: 'a.txt' });
  expect(state().notice?.message).toBe('b.txt was saved to the selected location');
  host.reveal.mockReturnValueOnce(refused('It was moved'));
  await files.copy.reveal();
  expect(host.reveal).toHaveBeenCalledWith({ handle: 7 });
  expect(state()).toMatchObject({ notice: { kind: 'error', message: 'It was moved' } });

  host.download.mockReturnValueOnce(late(ok({ canceled: false, name: 'a.txt', handle: 8 })));
  const download = files.download();
  files.closePreview();
  await download;
  expect(state()).toMatchObject({ saved: null, notice: null, downloading: false });
});

test('nothing is requested from a host that lacks a file operation', async () => {
  vi.stubGlobal('vantorelDesktop', { sessionFiles: { ...host, reveal: undefined } });
  const { files } = openFiles();
  await files.start();
  expect(files.getState().listingError).toBe('Failed to load directory');
  expect(host.list).not.toHaveBeenCalled();
});

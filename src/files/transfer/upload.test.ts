import { randomBytes } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { writeFiles } from '../../../local-service/demo/demoFiles';
import { chunkedUpload, type FileUploadSource, uploadFolder } from './upload';

const MIB = 1024 * 1024;

const source = (path: string, bytes: Buffer): FileUploadSource => ({
  name: path.split('/').pop() ?? '',
  relativePath: path,
  size: bytes.length,
  readChunk: (offset, length) => bytes.subarray(offset, offset + length),
});

test.each([
  [2.5 * MIB, [1, 41, 81, 100]],
  [0, []],
])('a file of %i bytes arrives in its folder', async (size, steps) => {
  const { service, machine } = await machineWithFiles();
  const bytes = randomBytes(size);
  // The line seems to be so quick that all chunks but the first have the full size.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  const onProgress = vi.fn();
  await chunkedUpload(machine, new File([bytes], '图.png'), '~', true, onProgress);
  expect((await readFile(join(service.folder, '图.png'))).equals(bytes)).toBe(true);
  expect(onProgress.mock.calls.flat()).toEqual(steps);
});

test('a folder arrives in one transfer, and reaches 100 percent only when it is finished', async () => {
  const { service, control, machine } = await machineWithFiles();
  const files = [source('site/a.md', Buffer.from('aaa')), source('site/b/c', Buffer.from('c'))];
  const onProgress = vi.fn();
  expect(await uploadFolder(machine, files, '~', true, onProgress)).toMatch(/\/site$/);

  expect(await readFile(join(service.folder, 'site/b/c'), 'utf8')).toBe('c');
  expect(onProgress.mock.calls.flat()).toEqual([75, 99, 100]);
  expect(control.requests('fs.transfer.start').map(({ body }) => body)).toEqual([
    {
      name: 'site',
      baseName: 'site',
      kind: 'folder',
      targetPath: '~',
      rootPath: '~',
      totalSize: 4,
      direct: true,
      manifest: [
        { relativePath: 'a.md', size: 3, mimeType: 'text/markdown', modifiedAt: 0 },
        { relativePath: 'b/c', size: 1, mimeType: 'application/octet-stream', modifiedAt: 0 },
      ],
    },
  ]);
});

test.each([
  ['Upload start failed', 'fs.transfer.start', {}, 0],
  ['Chunk upload failed', 'fs.transfer.chunk', {}, 1],
  ['Upload finish failed', 'fs.transfer.finish', {}, 1],
  ['Upload source changed while reading', 'nothing', { size: 4 }, 1],
  ['Upload source is unreadable', 'nothing', { readChunk: undefined }, 1],
])('"%s" leaves no file and no open transfer', async (message, refused, change, aborts) => {
  const { service, control, send, machine } = await machineWithFiles();
  control.next(refused, { type: 'refuse', error: '' });
  control.next('fs.transfer.abort', { type: 'hang' });
  const file = { ...source('a', Buffer.from('abc')), ...change };
  await expect(chunkedUpload(machine, file, '~', true, () => {})).rejects.toThrow(message);

  await send({ type: 'req', method: 'fs.ls', params: { path: '~' } });
  expect(control.requests('fs.transfer.abort')).toHaveLength(aborts);
  expect(await readdir(service.folder)).toEqual([]);
});

test.each([
  ['loseAnswer', 'a'],
  ['loseAnswer', 'docs/a'],
  ['hang', 'a'],
  ['hang', 'docs/a'],
] as const)(
  'if the last request ends with "%s", the folder shows whether %s has arrived',
  async (type, path) => {
    const { service, control, passUntilDone, machine } = await machineWithFiles();
    control.next('fs.transfer.finish', { type });
    const file = source(path, Buffer.from('abc'));
    const upload = path.includes('/')
      ? uploadFolder(machine, [file], '~', true, () => {})
      : chunkedUpload(machine, file, '~', true, () => {});
    const outcome = upload.then(
      () => 'done',
      () => 'failed',
    );
    await vi.waitFor(() => expect(control.requests('fs.transfer.finish')).toHaveLength(1));
    const isDone = type === 'loseAnswer';
    const written = () => readFile(join(service.folder, path), 'utf8').catch(() => '');
    await vi.waitFor(async () => expect(await written()).toBe(isDone ? 'abc' : ''));
    expect(await passUntilDone(outcome)).toBe(isDone ? 'done' : 'failed');
    expect(await readdir(service.folder)).toEqual(isDone ? [path.split('/')[0]] : []);
  },
);

test('the machine keeps the file that already has the name', async () => {
  const { service, machine } = await machineWithFiles({ 'a.txt': 'old' });
  const upload = chunkedUpload(machine, new File(['new'], 'a.txt'), '~', true, () => {});
  await expect(upload).rejects.toThrow('file already exists');
  expect(await readFile(join(service.folder, 'a.txt'), 'utf8')).toBe('old');
});

test.each(['a', 'docs/a'])(
  'what somebody else has created during the upload of %s does not count as uploaded',
  async (path) => {
    const { service, machine } = await machineWithFiles();
    const file: FileUploadSource = {
      ...source(path, Buffer.from('new')),
      async readChunk() {
        await writeFiles(service.folder, { [path]: 'old' });
        return Buffer.from('new');
      },
    };
    const upload = path.includes('/')
      ? uploadFolder(machine, [file], '~', true, () => {})
      : chunkedUpload(machine, file, '~', true, () => {});
    await expect(upload).rejects.toThrow('file already exists');
    expect(await readFile(join(service.folder, path), 'utf8')).toBe('old');
  },
);

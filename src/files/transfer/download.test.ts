import { createHash, randomBytes } from 'node:crypto';
import { unzipSync } from 'fflate';
import { expect, test, vi } from 'vitest';
import { machineWithFiles } from '@/files/testing/machineWithFiles';
import { getAppActivity } from '@/platform/appState';
import type { MachineSend } from '@/sync/account/machineAccess';
import { RelayCutOffError, RelayTimeoutError } from '@/sync/relay/connection/relayRequests';
import { archiveRemoteDirectory, isUnsupportedArchiveZipError } from './archiveRemoteDirectory';
import { downloadRemoteFile, downloadRemoteFolder, type SaveFile } from './downloadRemoteFile';
import { readRemoteFileBytes, readRemoteImagePreviewBase64 } from './readRemoteFile';

vi.mock('@/platform/appState', { spy: true });
vi.mock('@/platform/files', async (load) => ({
  ...(await load<object>()),
  LARGEST_IN_MEMORY: 30 * 1024 * 1024,
}));

const MIB = 1024 * 1024;
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
const keep: SaveFile<{ name: string; bytes: Uint8Array; mimeType: string }> = async (
  name,
  bytes,
  mimeType,
) => ({ name, bytes, mimeType });

const lost = new RelayCutOffError();
const late = new RelayTimeoutError('1');
/** The service's answer for an offline machine. */
const away = { type: 'res', id: '', ok: false, error: 'machine_offline' } as const;

/** A machine that gives these answers one after another. */
const answering =
  (...payloads: unknown[]): MachineSend =>
  async () => {
    const payload = payloads.shift();
    if (payload instanceof Error) throw payload;
    return payload === away ? away : { type: 'res', id: '', ok: true, payload };
  };

test.each([
  ['whole chunks', 2.5 * MIB, MIB, [1, 41, 81, 100]],
  ['short chunks', 250_000, 100_000, [13, 53, 93, 100]],
  ['one empty chunk', 0, MIB, [100]],
])('a file that arrives in %s is saved byte for byte', async (_, size, largest, steps) => {
  const content = randomBytes(size);
  const { control, machineId, send } = await machineWithFiles({ 'a.pdf': content });
  control.shortenChunks(machineId, largest);
  // The line seems to be so quick that all chunks but the first have the full size.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  const onProgress = vi.fn();
  const file = { path: '~/a.pdf', name: 'a.pdf' };
  const saved = await downloadRemoteFile(file, { send, save: keep, onProgress });

  expect([sha256(saved.bytes), saved.mimeType]).toEqual([sha256(content), 'application/pdf']);
  expect(onProgress.mock.calls.flat()).toEqual(steps);
  expect(control.requests('fs.read').map(({ body }) => body)).toMatchObject(
    steps.map((_, at) => ({ path: '~/a.pdf', rootPath: '~/a.pdf', length: at ? MIB : MIB / 32 })),
  );
});

const chunk = (content: string, totalSize = 6) => ({
  data: btoa(content),
  length: content.length,
  totalSize,
});
const abc = chunk('abc');
/** Each request asks for the end of the last chunk again. */
const def = chunk('abcdef');

test.each([
  ['ends early', [abc, abc]],
  ['is emptied meanwhile', [abc, chunk('', 0)]],
  ['shrinks meanwhile', [abc, chunk('abcde', 5)]],
  ['is replaced by another of the same size', [abc, chunk('abxdef')]],
  ['is replaced by a longer one', [abc, chunk('xyzabcdef', 9)]],
  ['has a chunk with fewer bytes than it says', [abc, { ...def, data: btoa('abcde') }]],
  ['has a chunk with more bytes than it says', [{ ...abc, length: 2 }, def]],
  ['has more bytes than its size', [chunk('abc', 2)]],
  ['has no size', [{ ...abc, totalSize: undefined }]],
  ['is answered with nothing', [null]],
])('a file that %s is not saved', async (_, answers) => {
  const save = vi.fn();
  const download = downloadRemoteFile(
    { path: 'a', name: 'a' },
    { send: answering(...answers), save },
  );
  await expect(download).rejects.toThrow('download_incomplete');
  expect(save).not.toHaveBeenCalled();
});

test.each([
  ['a program goes on writing to it', [abc, chunk('abcd', 7), chunk('bcdefghi', 10)], 'abcdef'],
  ['the first answer is lost', [lost, away, abc, def], 'abcdef'],
  ['the machine never answers', [late, late, abc, def], 'Request 1 timed out'],
  ['the connection returns', [abc, lost, away, lost, def], 'abcdef'],
  [
    'the file has changed when the connection returns',
    [abc, lost, chunk('xyzdef')],
    'download_incomplete',
  ],
  ['the answer is empty when the connection returns', [abc, lost, null], 'download_incomplete'],
  ['the connection stays lost', [abc, ...Array(6).fill(lost), def], 'Client disconnected'],
  ['it does not fit into memory', [chunk('abc', 31 * MIB), def], 'file_too_large:31457280'],
  ['the machine is offline from the start', [away, abc, def], 'machine_offline'],
])('reading a file, if %s', async (_, answers, outcome) => {
  vi.useFakeTimers();
  const reading = readRemoteFileBytes(answering(...answers), 'a').then(
    (bytes) => new TextDecoder().decode(bytes),
    (error) => error.message,
  );
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect(await reading).toBe(outcome);
});

test('a download waits for as long as the app is in the background', async () => {
  vi.useFakeTimers();
  const activity = vi.mocked(getAppActivity).mockReturnValue('background');
  const answers = [abc, ...Array(50).fill(lost), def];
  const reading = readRemoteFileBytes(answering(...answers), 'a');
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  activity.mockReset();
  expect(await reading).toHaveLength(6);
});

test('a picture in short chunks becomes valid base64, and one that is too large is requested once', async () => {
  const picture = randomBytes(2 * MIB);
  const { control, machineId, send } = await machineWithFiles({
    'a.png': picture,
    'huge.png': Buffer.alloc(25 * MIB),
    'empty.png': '',
  });
  const read = (path: string) => readRemoteImagePreviewBase64(send, path);
  await expect(read('huge.png')).rejects.toThrow('preview_too_large:26214400');
  expect(control.requests('fs.read')).toHaveLength(1);
  await expect(read('empty.png')).rejects.toThrow('preview_incomplete');

  control.shortenChunks(machineId, 100_000);
  expect(sha256(Buffer.from(atob(await read('a.png')), 'binary'))).toBe(sha256(picture));
});

test('a folder is saved as a valid zip with one extension', async () => {
  const { control, send } = await machineWithFiles({ 'backup.ZIP/旧/a.txt': '你好' });
  const download = () =>
    downloadRemoteFolder({ path: '~/backup.ZIP', name: 'backup.ZIP' }, { send, save: keep });
  const { name, mimeType, bytes } = await download();
  expect([name, mimeType]).toEqual(['backup.zip', 'application/zip']);
  expect(new TextDecoder().decode(unzipSync(bytes)['backup.ZIP/旧/a.txt'])).toBe('你好');

  control.next('fs.archive.zip', { type: 'refuse', error: 'Unknown method: fs.archive.zip' });
  expect(await download().catch(({ message }) => isUnsupportedArchiveZipError(message))).toBe(true);
  control.next('fs.archive.zip', { type: 'refuse', error: '' });
  await expect(download()).rejects.toThrow('folder_download_failed');
});

test('the path of a zip is read from the answer’s `entry`, or else from its `outputPath`', async () => {
  const zip = (answer: unknown) =>
    archiveRemoteDirectory(answering(answer), { path: '/src', name: 'src' });
  expect(await zip({ outputPath: '/t/1.zip', entry: { name: 7 } })).toEqual({
    path: '/t/1.zip',
    name: 'src.zip',
    isDir: false,
  });
  const entry = { path: '/t/2.zip', name: '2.zip', size: 9 };
  expect(await zip({ outputPath: '/t/1.zip', entry })).toEqual({ ...entry, isDir: false });
  await expect(zip({})).rejects.toThrow('folder_download_failed');
});

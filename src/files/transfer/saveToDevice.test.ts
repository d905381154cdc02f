import { beforeEach, expect, test, vi } from 'vitest';
import { saveToDownloads } from '@/platform/downloads';
import { cacheFolder } from '@/platform/files';
import { addToPhotoLibrary, requestPhotoLibraryWrite } from '@/platform/photoLibrary';
import { shareFile } from '@/platform/shareFile';
import { saveByMediaType } from './saveByMediaType';

vi.mock('@/platform/downloads');
vi.mock('@/platform/photoLibrary');
vi.mock('@/platform/shareFile');

const scratch = cacheFolder('downloads');
const bytes = new Uint8Array([1, 2, 3]);

beforeEach(async () => {
  vi.resetAllMocks();
  vi.mocked(saveToDownloads).mockResolvedValue('saved');
  vi.mocked(requestPhotoLibraryWrite).mockResolvedValue(true);
  vi.mocked(addToPhotoLibrary).mockResolvedValue('library');
  await scratch.clear();
});

test.each([
  ['../../databases/vantorel.db', 'vantorel.db'],
  ['..\\..\\a#1?.txt', 'a#1?.txt'],
  ['..', 'download'],
  ['a/.', 'download'],
  ['a/', 'download'],
  ['.\u200E.', 'download'],
  ['photo\u202Egnp.apk', 'photognp.apk'],
  ['👩\u200D💻.png', '👩\u200D💻.png'],
  [`${'报'.repeat(82)}😀😀告.docx`, `${'报'.repeat(82)}😀.docx`],
])('%s is saved as %s, inside the downloads', async (given, name) => {
  await saveByMediaType(given, bytes, 'text/plain');
  expect(await scratch.list()).toMatchObject([{ name, size: 3 }]);
  expect(saveToDownloads).toHaveBeenCalledWith(expect.objectContaining({ name }));
});

test.each([
  ['a.jpg', 'image/jpeg', 'library', ['photo']],
  ['a.mp4', 'video/mp4', 'library', ['video']],
  ['a.svg', 'image/svg+xml; charset=utf-8', 'downloads', []],
  ['a.HEIC', 'image/jpeg', 'downloads', []],
])('%s of type %s goes to the %s', async (name, mimeType, place, asked) => {
  expect(await saveByMediaType(name, bytes, mimeType)).toBe(place);
  expect(vi.mocked(requestPhotoLibraryWrite).mock.calls.flat()).toEqual(asked);
  expect(addToPhotoLibrary).toHaveBeenCalledTimes(asked.length);
  expect(shareFile).not.toHaveBeenCalled();
});

test('a video that the photo library refuses goes to the downloads', async () => {
  vi.mocked(addToPhotoLibrary).mockRejectedValueOnce(new Error('PHPhotosErrorDomain 3302'));
  expect(await saveByMediaType('a.webm', bytes, 'video/webm')).toBe('downloads');
});

test('without access to the photos nothing is written', async () => {
  vi.mocked(requestPhotoLibraryWrite).mockResolvedValue(false);
  expect(await saveByMediaType('a.jpg', bytes, 'image/jpeg')).toBe('permission-denied');
  expect(await scratch.list()).toEqual([]);
});

test('if a file can’t be saved in the downloads, the share sheet opens', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.mocked(saveToDownloads)
    .mockResolvedValueOnce('unsupported')
    .mockRejectedValueOnce(new Error('full'));
  const save = () => saveByMediaType('a.pdf', bytes, 'application/pdf');
  expect([await save(), await save()]).toEqual(['share', 'share']);
  const [, [shared] = []] = vi.mocked(shareFile).mock.calls;
  expect(new Uint8Array(await (await fetch(`${shared?.uri}`)).arrayBuffer())).toEqual(bytes);
});

test('two files of the same name, saved at the same time, are both saved', async () => {
  const saved: number[] = [];
  vi.mocked(saveToDownloads).mockImplementation(async ({ uri }) => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    saved.push(...new Uint8Array(await (await fetch(uri)).arrayBuffer()));
    return 'saved';
  });
  const save = (byte: number) => saveByMediaType('a.pdf', Uint8Array.of(byte), 'application/pdf');
  await Promise.all([save(1), save(2)]);
  expect(saved).toEqual([1, 2]);
});

test('a file that does not fit on the phone is not saved', async () => {
  const write = scratch.write;
  vi.spyOn(scratch, 'write').mockImplementation((name) => write(name, bytes.subarray(0, 1)));
  await expect(saveByMediaType('a.pdf', bytes, 'application/pdf')).rejects.toThrow('No space left');
  expect(saveToDownloads).not.toHaveBeenCalled();
});

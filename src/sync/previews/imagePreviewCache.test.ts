import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { sha256Hex } from '@/platform/crypto';
import { cacheFolder, readFileBytes } from '@/platform/files';
import {
  clearNativeImagePreviewCache,
  loadNativeImagePreview,
  loadOpenedPicture,
} from '@/sync/previews/imagePreviewCache';
import type { FileChunk } from '@/sync/previews/readFileChunks';

const DAY = 24 * 60 * 60 * 1000;
const folder = cacheFolder('chat-image-previews');
const names = async () => (await folder.list()).map(({ name }) => name);
const chunk = (text: string, totalSize?: number | string): FileChunk => ({
  data: btoa(text),
  length: text.length,
  totalSize,
});

function picture(cacheKey: string, ...chunks: (FileChunk | Promise<FileChunk>)[]) {
  const readChunk = async () => chunks.shift() ?? Promise.reject(new Error('Not connected'));
  return { cacheKey, svg: true, maxSize: 100, readChunk };
}
const load = (...args: Parameters<typeof picture>) => loadNativeImagePreview(picture(...args));
async function contentOf(cacheKey: string) {
  const uri = await folder.uriOf(`${await sha256Hex(cacheKey)}.svg`);
  return new TextDecoder().decode(await readFileBytes(uri));
}

/** Starts a load that has written its first chunk and waits for the second. */
async function halfLoaded(cacheKey: string, loadPicture = loadNativeImagePreview) {
  let arrive = (_chunk: FileChunk) => {};
  const second = new Promise<FileChunk>((resolve) => {
    arrive = resolve;
  });
  const loading = loadPicture(picture(cacheKey, chunk('ab', 4), second));
  await vi.waitFor(async () => expect(await folder.list()).toMatchObject([{ size: 2 }]));
  return () => {
    arrive(chunk('cd', 4));
    return loading;
  };
}

beforeEach(clearNativeImagePreviewCache);
afterEach(() => vi.useRealTimers());

test.each([
  ['chunks of any length', [chunk('a', '4'), chunk('bcd', '4')], 'abcd'],
  ['a first chunk without a size', [chunk('ab'), chunk('cd')], 'ab'],
])('a picture is read from %s, and not read a second time', async (_, chunks, content) => {
  const uri = await load('m:/a.svg', ...chunks);
  expect(await contentOf('m:/a.svg')).toBe(content);
  expect(await load('m:/a.svg')).toBe(uri);
  expect(await names()).toHaveLength(1);
});

test.each([
  ['preview_too_large:101', [chunk('ab', 101)]],
  ['preview_size_changed', [chunk('ab', 4), chunk('cd', 5)]],
  ['preview_incomplete', [chunk('', 0)]],
  ['preview_incomplete', [chunk('ab', 4), chunk('', 4)]],
  ['preview_incomplete', [chunk('ab', 4), chunk('cde', 4)]],
  ['preview_incomplete', [chunk('ab', 4), { length: 2, totalSize: 4 }]],
  ['Not connected', [chunk('ab', 4)]],
])('a load that fails with "%s" leaves no files (%#)', async (message, chunks) => {
  await expect(load('m:/a.svg', ...chunks)).rejects.toThrow(message);
  expect(await names()).toEqual([]);
});

test.each([loadNativeImagePreview, loadOpenedPicture])(
  'a picture that was loading while the cache was cleared is not stored (%#)',
  async (loadPicture) => {
    const finish = await halfLoaded('m:/a.svg', loadPicture);
    await clearNativeImagePreviewCache();
    await expect(finish()).rejects.toThrow();
    expect(await names()).toEqual([]);
  },
);

describe('pruning', () => {
  test.each([
    ['120 files', { files: 130, size: 1, apartMs: 1000 }, 119],
    ['96 MiB', { files: 13, size: 8 * 1024 * 1024, apartMs: 1000 }, 11],
    ['30 days', { files: 5, size: 1, apartMs: 9 * DAY }, 3],
  ])('keeps the newest, up to a limit of %s', async (_, { files, size, apartMs }, kept) => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const older = Array.from({ length: files }, (_, index) => `${index}.jpg`);
    for (const name of older) {
      await folder.write(name, new Uint8Array(size));
      vi.setSystemTime(Date.now() + apartMs);
    }
    await load('m:/new.svg', chunk('ab'));
    const expected = [...older.slice(-kept), `${await sha256Hex('m:/new.svg')}.svg`];
    await vi.waitFor(async () => expect(await names()).toEqual(expected));
  });

  test('counts opened pictures, which are large, apart from the thumbnails of messages', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    await load('m:/thumbnail.svg', chunk('ab'));
    const maxSize = 20 * 1024 * 1024;
    const large = chunk('.'.repeat(maxSize));
    for (let index = 0; index < 5; index += 1) {
      vi.setSystemTime(Date.now() + 1000);
      await loadOpenedPicture({ ...picture(`m:/${index}.svg`, large), maxSize });
    }
    await vi.waitFor(async () => expect(await names()).toHaveLength(5));
    expect(await contentOf('m:/thumbnail.svg')).toBe('ab');
  });

  test('removes partial files, except those of running loads', async () => {
    const finish = await halfLoaded('m:/slow.svg');
    await folder.write('dead.part', 'ab');
    await load('m:/quick.svg', chunk('ab'));
    await vi.waitFor(async () => expect(await names()).not.toContain('dead.part'));
    await finish();
    expect(await contentOf('m:/slow.svg')).toBe('abcd');
  });
});

/*
 * Checks that files and folders are picked, read and saved correctly through the desktop host's
 * file facet, and that bad pages, sizes and folders fail with the right code. The tests pass in a
 * facet that lives in memory: reads and listings come from a record of handles, and writes go into
 * an array that the test compares afterwards. A test replaces single members of that facet to
 * produce answers that a correct host would not give. The last saved file is state of the tested
 * module and outlives a test, so each check of it follows a save in the same test.
 */
import { expect, test } from 'vitest';
import { bytesToBase64 } from '@/model/text/base64';
import {
  DESKTOP_FILE_MAX_BYTES,
  type DesktopFileItem,
  type DesktopFilesFacet,
} from '@/platform/desktopHost/bridge';
import {
  adoptDesktopDroppedItem,
  pickDesktopDirectory,
  pickDesktopFile,
  saveDesktopFileBytes,
  saveDesktopFileStream,
  showLastDesktopSavedFileInFolder,
  upToFirstSize,
} from '@/platform/desktopHost/files';

/**
 * The type `never` lets one helper stand in for the answer of any facet member.
 */
const ok = async (value: unknown): Promise<never> => ({ ok: true, value }) as never;

/**
 * A host with these files, by their handles. A folder is a list of handles. `saved` contains the bytes of
 * the saved file.
 */
function host(
  items: Record<string, Uint8Array | string[]>,
  change: Partial<DesktopFilesFacet> = {},
) {
  // `write` must change this array in place, because the test holds a reference to it.
  const saved: number[] = [];
  const itemOf = (handle: string): DesktopFileItem => {
    const found = items[handle];
    const name = handle.split('/').at(-1) ?? '';
    return Array.isArray(found)
      ? { kind: 'directory', handle, name }
      : { kind: 'file', handle, name, size: found?.length };
  };
  const choose = (handle: string) => ok({ canceled: false, item: itemOf(handle) });
  const files: DesktopFilesFacet = {
    openFile: () => choose('file'),
    openDirectory: () => choose('folder'),
    adoptDroppedItem: (item) => choose(item as string),
    saveDialog: ({ suggestedName }) =>
      ok({ canceled: false, item: { kind: 'file', handle: 'out', name: suggestedName } }),
    read({ handle, offset, limitBytes }) {
      const whole = items[handle] as Uint8Array;
      const bytes = whole.subarray(offset, offset + limitBytes);
      const end = offset + bytes.length;
      // An empty file ends with its first page, which has no bytes.
      const eof = end === whole.length;
      const dataBase64 = bytesToBase64(bytes);
      const nextOffset = eof ? null : end;
      return ok({ offset, bytesRead: bytes.length, dataBase64, eof, nextOffset });
    },
    write({ dataBase64, offset, truncate }) {
      if (truncate) saved.length = 0;
      // Cuts the content at the offset, so that the reported size is the offset plus this page, as
      // the saving code demands.
      saved.length = offset;
      for (const byte of Buffer.from(dataBase64, 'base64')) saved.push(byte);
      return ok({ bytesWritten: saved.length - offset, size: saved.length });
    },
    listDirectory({ handle, cursor, limit }) {
      const all = (items[handle] as string[]).map(itemOf);
      const end = cursor + limit;
      // With 2000 entries and a limit of 200, the tenth page ends at 2000 and gives null.
      const nextCursor = end < all.length ? end : null;
      return ok({ cursor, entries: all.slice(cursor, end), nextCursor });
    },
    showItemInFolder: () => ok(null),
    ...change,
  };
  return { files, saved };
}

/**
 * The pattern doesn't repeat in step with the pages: byte 262,144 is 100, not 0, so a page from
 * the wrong offset would be noticed.
 */
const pattern = (length: number) => Uint8Array.from({ length }, (_, at) => at % 251);

// No content, exactly one page, and one byte that needs a second page.
test.each([0, 262_144, 262_145])(
  'a file of %d bytes is read and saved unchanged',
  async (length) => {
    const bytes = pattern(length);
    const { files, saved } = host({ file: bytes });
    const picked = await pickDesktopFile(files);
    expect(Buffer.from((await picked?.readBytes()) ?? []).equals(bytes)).toBe(true);
    await saveDesktopFileBytes('a.bin', bytes, files);
    expect(Buffer.from(saved).equals(Buffer.from(bytes))).toBe(true);
    expect(await showLastDesktopSavedFileInFolder()).toBe(true);
  },
);

test('a file over the limit is refused before it is read', async () => {
  const sized = (size: number) => ({
    openFile: () =>
      ok({ canceled: false, item: { kind: 'file', handle: 'big', name: 'big', size } }),
    // Fails the test if picking alone touches the content.
    read: () => {
      throw new Error('read');
    },
  });
  const atLimit = host({}, sized(DESKTOP_FILE_MAX_BYTES)).files;
  expect(await pickDesktopFile(atLimit)).toMatchObject({ size: DESKTOP_FILE_MAX_BYTES });
  const over = host({}, sized(DESKTOP_FILE_MAX_BYTES + 1)).files;
  await expect(pickDesktopFile(over)).rejects.toThrow('desktop_file_too_large');
});

test.each([
  ['whose base64 has no padding', { dataBase64: 'YQ' }, 'desktop_file_invalid_page'],
  ['with one byte less than `bytesRead`', { bytesRead: 2 }, 'desktop_file_invalid_page'],
  ['that is marked as the last one although the file goes on', {}, 'desktop_file_size_changed'],
])('reading a file fails at a page %s', async (_, wrong, code) => {
  // A correct page for a file of one byte. The file here has two, so even the unchanged page
  // fails, at offset 1 instead of 2.
  const page = { offset: 0, bytesRead: 1, dataBase64: 'YQ==', eof: true, nextOffset: null };
  const { files } = host({ file: pattern(2) }, { read: () => ok({ ...page, ...wrong }) });
  const picked = await pickDesktopFile(files);
  await expect(picked?.readBytes()).rejects.toThrow(code);
});

test('a folder is read level by level, and refused when it contains too much', async () => {
  const files = (count: number) => Array.from({ length: count }, (_, at) => `f${at}`);
  const contents = Object.fromEntries(files(2001).map((name) => [name, pattern(1)]));
  // `sub` is listed first, but its files come last, because folders wait in a queue until the
  // current one is finished.
  const small = host({ ...contents, folder: ['sub', 'f0'], sub: ['f1'] }).files;
  const picked = await pickDesktopDirectory(small);
  expect(picked?.files.map(({ relativePath }) => relativePath)).toEqual(['f0', 'sub/f1']);

  const full = host({ ...contents, folder: files(2000) }).files;
  expect((await pickDesktopDirectory(full))?.files).toHaveLength(2000);
  const overfull = host({ ...contents, folder: files(2001) }).files;
  await expect(pickDesktopDirectory(overfull)).rejects.toThrow('desktop_directory_too_many_files');

  // `d0` is level 0, so `d65` is level 65, one more than allowed.
  const deep = host({ d0: ['d1'], ...nested(65) }).files;
  await expect(adoptDesktopDroppedItem('d0', deep)).rejects.toThrow('desktop_directory_too_deep');
  await expect(adoptDesktopDroppedItem('x', host({ x: [] }).files)).rejects.toThrow(
    'desktop_directory_empty',
  );
});

const nested = (levels: number) =>
  Object.fromEntries(
    Array.from({ length: levels }, (_, at) => [
      `d${at + 1}`,
      at + 1 < levels ? [`d${at + 2}`] : [],
    ]),
  );

test('of a file that grows while it is saved, the copy has the first part; a file that shrinks is refused', async () => {
  const { files, saved } = host({});
  // Each call wraps a new reader, because the first size is remembered per reader.
  const read = (sizeAt: (offset: number) => number) =>
    upToFirstSize(async (offset) => ({
      offset,
      bytes: pattern(100),
      nextOffset: offset + 100,
      totalSize: sizeAt(offset),
    }));
  await saveDesktopFileStream(
    'a.log',
    read((offset) => 250 + offset),
    {},
    files,
  );
  expect(saved).toHaveLength(250);
  const shrinking = saveDesktopFileStream(
    'a.log',
    read((offset) => 250 - offset),
    {},
    files,
  );
  await expect(shrinking).rejects.toThrow('desktop_file_size_changed');
});

test("saving fails when the size of the source changes, and the incomplete file can't be shown in its folder", async () => {
  const { files } = host({});
  const page = (offset: number) => ({
    offset,
    bytes: pattern(10),
    nextOffset: offset + 10,
    totalSize: 100 + offset,
  });
  await expect(saveDesktopFileStream('a', page, {}, files)).rejects.toThrow(
    'desktop_file_size_changed',
  );
  // Every attempt to save first forgets the previous file, and only a complete one sets it again.
  expect(await showLastDesktopSavedFileInFolder()).toBe(false);
});

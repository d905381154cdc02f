import { bytesToBase64, strictBase64ToBytes } from '@/model/text/base64';
import { isRecord } from '@/model/value/isRecord';
import {
  DESKTOP_FILE_MAX_BYTES,
  type DesktopBridgeResult,
  type DesktopFileChoice,
  type DesktopFileItem,
  type DesktopFilesFacet,
  getDesktopFacet,
} from '@/platform/desktopHost/bridge';

export const DESKTOP_DIRECTORY_MAX_BYTES = 100 * 1024 * 1024;
export const DESKTOP_DIRECTORY_MAX_FILES = 2000;
/** The chosen directory itself is level 0. */
export const DESKTOP_DIRECTORY_MAX_DEPTH = 64;

/** The most bytes that are read or written with one call to the host. */
const PAGE_BYTES = 262_144;
/** The most bytes that `readChunk` returns, which may take several calls. */
const MAX_CHUNK_BYTES = 1_048_576;
const LISTING_PAGE = 200;

type Bytes = Uint8Array<ArrayBuffer>;

/** A file on this computer. Its content is read only when it is needed. */
export interface DesktopPickedFile {
  handle: string;
  name: string;
  size: number;
  /** The path below the chosen directory. Missing if the person has chosen the file itself. */
  relativePath?: string;
  /** Returns fewer bytes than `length` at the end of the file. */
  readChunk(offset: number, length: number): Promise<Bytes>;
  readBytes(): Promise<Bytes>;
}

export interface DesktopPickedDirectory {
  name: string;
  files: DesktopPickedFile[];
}

export interface DesktopSavedFile {
  name: string;
  /** False if the host can't show the saved file in its folder. */
  canShowInFolder: boolean;
  showInFolder(): Promise<void>;
}

export interface DesktopFilePage {
  offset: number;
  bytes: Uint8Array;
  /** Null at the end. */
  nextOffset: number | null;
  totalSize: number;
}

/** The message of each error in this file is a code, not a text for people. */
const failure = (code: string) => new Error(code);
const invalidPage = () => failure('desktop_file_invalid_page');

/** Null if the host has no such facet, or if one of these members is missing. */
export const getDesktopFilesBridge = (): DesktopFilesFacet | null =>
  getDesktopFacet('files', [
    'openFile',
    'adoptDroppedItem',
    'saveDialog',
    'read',
    'write',
    'showItemInFolder',
  ]);

function requireFiles(): DesktopFilesFacet {
  const files = getDesktopFilesBridge();
  if (!files) throw failure('desktop_file_bridge_unavailable');
  return files;
}

function unwrap<Value>(result: DesktopBridgeResult<Value>): Value {
  if (result.ok) return result.value;
  throw failure(result.error?.code || 'desktop_file_operation_failed');
}

const isCount = (value: unknown): value is number =>
  typeof value === 'number' && Number.isSafeInteger(value) && value >= 0;

function checkSize(size: number): number {
  if (!isCount(size)) throw failure('desktop_file_invalid_size');
  if (size > DESKTOP_FILE_MAX_BYTES) throw failure('desktop_file_too_large');
  return size;
}

function ofKind(item: DesktopFileItem, kind: DesktopFileItem['kind']): DesktopFileItem {
  if (item.kind !== kind) throw failure('desktop_file_type_mismatch');
  return item;
}

async function readPage(files: DesktopFilesFacet, handle: string, offset: number, limit: number) {
  const page = unwrap(await files.read({ handle, offset, limitBytes: limit }));
  if (!isRecord(page) || page.offset !== offset) throw invalidPage();
  const bytes = strictBase64ToBytes(page.dataBase64);
  if (!bytes || bytes.length !== page.bytesRead || bytes.length > limit) throw invalidPage();
  return { bytes, eof: page.eof, nextOffset: page.nextOffset };
}

function joined(parts: readonly Bytes[]): Bytes {
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

export async function readDesktopFileChunk(
  files: DesktopFilesFacet,
  handle: string,
  offset: number,
  limit: number,
): Promise<Bytes> {
  if (!isCount(offset) || !isCount(limit) || limit < 1 || limit > PAGE_BYTES) throw invalidPage();
  return (await readPage(files, handle, offset, limit)).bytes;
}

async function readRange(
  files: DesktopFilesFacet,
  handle: string,
  offset: number,
  length: number,
): Promise<Bytes> {
  if (!isCount(offset) || !isCount(length) || length < 1 || length > MAX_CHUNK_BYTES) {
    throw invalidPage();
  }
  const parts: Bytes[] = [];
  for (let read = 0; read < length; ) {
    const limit = Math.min(PAGE_BYTES, length - read);
    const { bytes } = await readPage(files, handle, offset + read, limit);
    if (bytes.length === 0) break;
    parts.push(bytes);
    read += bytes.length;
  }
  return joined(parts);
}

/** Reads the whole file. Throws an error if its size has changed since the file was chosen. */
export async function readDesktopFileBytes(
  files: DesktopFilesFacet,
  handle: string,
  expectedSize: number,
): Promise<Bytes> {
  checkSize(expectedSize);
  const parts: Bytes[] = [];
  for (let offset = 0; ; ) {
    const { bytes, eof, nextOffset } = await readPage(files, handle, offset, PAGE_BYTES);
    parts.push(bytes);
    offset += bytes.length;
    if (offset > DESKTOP_FILE_MAX_BYTES) throw failure('desktop_file_too_large');
    if (eof === true) {
      if (nextOffset !== null) throw invalidPage();
      if (offset !== expectedSize) throw failure('desktop_file_size_changed');
      return joined(parts);
    }
    if (nextOffset !== offset || bytes.length === 0) throw invalidPage();
  }
}

function pickedFile(files: DesktopFilesFacet, item: DesktopFileItem): DesktopPickedFile {
  const { handle, name } = item;
  const size = checkSize(item.size ?? 0);
  return {
    handle,
    name,
    size,
    readChunk: (offset, length) => readRange(files, handle, offset, length),
    readBytes: () => readDesktopFileBytes(files, handle, size),
  };
}

async function* entriesOf(files: DesktopFilesFacet, handle: string) {
  if (!files.listDirectory) throw failure('desktop_directory_not_supported');
  const invalid = () => failure('desktop_directory_invalid_page');
  for (let cursor = 0; ; ) {
    const page = unwrap(await files.listDirectory({ handle, cursor, limit: LISTING_PAGE }));
    if (!isRecord(page) || page.cursor !== cursor || !Array.isArray(page.entries)) throw invalid();
    for (const entry of page.entries as DesktopFileItem[]) {
      if (entry.kind === 'other') continue;
      if (!entry.handle) throw invalid();
      yield entry;
    }
    if (page.nextCursor === null) return;
    cursor += page.entries.length;
    if (page.entries.length === 0 || page.nextCursor !== cursor) throw invalid();
  }
}

/** Finds all files below the chosen directory, level by level. */
async function walk(
  files: DesktopFilesFacet,
  chosen: DesktopFileItem,
): Promise<DesktopPickedDirectory> {
  const found: DesktopPickedFile[] = [];
  const queue = [{ handle: chosen.handle, level: 0, prefix: '' }];
  let total = 0;
  for (let next = queue.shift(); next; next = queue.shift()) {
    const { handle, level, prefix } = next;
    if (level > DESKTOP_DIRECTORY_MAX_DEPTH) throw failure('desktop_directory_too_deep');
    for await (const entry of entriesOf(files, handle)) {
      const relativePath = prefix + entry.name;
      if (entry.kind === 'directory') {
        queue.push({ handle: entry.handle, level: level + 1, prefix: `${relativePath}/` });
        continue;
      }
      const file = pickedFile(files, entry);
      total += file.size;
      if (total > DESKTOP_DIRECTORY_MAX_BYTES) throw failure('desktop_directory_too_large');
      found.push({ ...file, relativePath });
      if (found.length > DESKTOP_DIRECTORY_MAX_FILES) {
        throw failure('desktop_directory_too_many_files');
      }
    }
  }
  if (found.length === 0) throw failure('desktop_directory_empty');
  return { name: chosen.name, files: found };
}

/** Null when the person cancels. */
export async function pickDesktopFile(files = requireFiles()): Promise<DesktopPickedFile | null> {
  const choice = unwrap(await files.openFile());
  return choice.canceled ? null : pickedFile(files, ofKind(choice.item, 'file'));
}

// The app doesn't call the next three functions. What a person drops on the window comes from `platform/fileDrop`.

/** Null when the person cancels, undefined if the host can't open directories. */
export async function pickDesktopDirectory(
  files = requireFiles(),
): Promise<DesktopPickedDirectory | null | undefined> {
  if (!files.openDirectory || !files.listDirectory) return undefined;
  const choice = unwrap(await files.openDirectory());
  return choice.canceled ? null : walk(files, ofKind(choice.item, 'directory'));
}

/** Opens a file or directory that was dropped on the window. `dropped` is the item of the drop event. */
export async function adoptDesktopDroppedItem(
  dropped: unknown,
  files = requireFiles(),
): Promise<DesktopPickedFile | DesktopPickedDirectory> {
  const choice: DesktopFileChoice = unwrap(await files.adoptDroppedItem(dropped));
  if (choice.canceled) throw failure('desktop_drop_canceled');
  return choice.item.kind === 'directory'
    ? walk(files, choice.item)
    : pickedFile(files, choice.item);
}

export function splitDesktopPickedItems(
  items: readonly (DesktopPickedFile | DesktopPickedDirectory)[],
): { files: DesktopPickedFile[]; directories: DesktopPickedDirectory[] } {
  const files: DesktopPickedFile[] = [];
  const directories: DesktopPickedDirectory[] = [];
  for (const item of items) {
    if ('handle' in item) files.push(item);
    else directories.push(item);
  }
  return { files, directories };
}

/**
 * The path of the chosen directory, or null when the person cancels. Undefined if the host can't return a
 * path.
 */
export async function pickDesktopProjectDirectory(
  files = requireFiles(),
): Promise<string | null | undefined> {
  if (!files.pickProjectDirectory) return undefined;
  const choice = unwrap(await files.pickProjectDirectory());
  if (!isRecord(choice) || choice.canceled) return null;
  return typeof choice.path === 'string' ? choice.path : null;
}

let lastSaved: DesktopSavedFile | null = null;

/**
 * Asks the person where to save a file, then writes the pages that `readNext` returns. Null when the person
 * cancels. Fails as soon as `isCurrent` returns false. After a failure, the host may keep the first part of
 * the file.
 */
export async function saveDesktopFileStream(
  suggestedName: string,
  readNext: (offset: number, limit: number) => DesktopFilePage | Promise<DesktopFilePage>,
  { isCurrent = () => true }: { isCurrent?: () => boolean } = {},
  files = requireFiles(),
): Promise<DesktopSavedFile | null> {
  const checkCurrent = () => {
    if (!isCurrent()) throw failure('desktop_file_operation_stale');
  };
  lastSaved = null;
  checkCurrent();
  const choice = unwrap(await files.saveDialog({ suggestedName }));
  if (choice.canceled) return null;
  const { handle, name } = ofKind(choice.item, 'file');

  let totalSize: number | undefined;
  for (let offset: number | null = 0; offset !== null; ) {
    checkCurrent();
    const page: DesktopFilePage = await readNext(offset, PAGE_BYTES);
    checkCurrent();
    const { bytes, nextOffset } = page;
    if (page.offset !== offset || bytes.length > PAGE_BYTES) throw invalidPage();
    totalSize ??= checkSize(page.totalSize);
    if (page.totalSize !== totalSize) throw failure('desktop_file_size_changed');
    const end: number = offset + bytes.length;
    const fits = nextOffset === null ? end === totalSize : nextOffset === end && end < totalSize;
    if (!fits || (nextOffset !== null && bytes.length === 0)) throw invalidPage();

    const dataBase64 = bytesToBase64(bytes);
    const written = unwrap(
      await files.write({ handle, dataBase64, offset, truncate: offset === 0 }),
    );
    if (!isRecord(written) || written.bytesWritten !== bytes.length || written.size !== end) {
      throw failure('desktop_file_write_mismatch');
    }
    offset = nextOffset;
  }

  const finished = files.finish && unwrap(await files.finish({ handle }));
  lastSaved = {
    name,
    canShowInFolder: finished?.canShowInFolder !== false,
    async showInFolder() {
      unwrap(await files.showItemInFolder({ handle }));
    },
  };
  return lastSaved;
}

/**
 * For a file to which a program may still be writing. If the file grows while it is read, the pages end at the
 * size that it had at first.
 */
export function upToFirstSize(
  readNext: (offset: number, limit: number) => Promise<DesktopFilePage>,
): typeof readNext {
  let totalSize: number | undefined;
  return async (offset, limit) => {
    const page = await readNext(offset, limit);
    totalSize ??= page.totalSize;
    const hasGrown = page.totalSize > totalSize;
    if (!hasGrown) return page;
    const bytes = page.bytes.subarray(0, totalSize - offset);
    const end = offset + bytes.length;
    return { offset: page.offset, bytes, totalSize, nextOffset: end < totalSize ? end : null };
  };
}

export async function saveDesktopFileBytes(
  suggestedName: string,
  bytes: Uint8Array,
  files = requireFiles(),
): Promise<DesktopSavedFile | null> {
  lastSaved = null;
  const totalSize = checkSize(bytes.length);
  const slice = (offset: number, limit: number): DesktopFilePage => {
    const end = Math.min(offset + limit, totalSize);
    const nextOffset = end === totalSize ? null : end;
    return { offset, bytes: bytes.subarray(offset, end), nextOffset, totalSize };
  };
  return saveDesktopFileStream(suggestedName, slice, {}, files);
}

/**
 * Returns false if no file was saved, or if the latest attempt was cancelled or has failed. The
 * app's pages keep the file that `saveDesktopFileStream` returns, and call its `showInFolder`.
 */
export async function showLastDesktopSavedFileInFolder(): Promise<boolean> {
  if (!lastSaved) return false;
  await lastSaved.showInFolder();
  return true;
}

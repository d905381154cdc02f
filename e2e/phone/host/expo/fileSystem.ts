import { createHash } from 'node:crypto';
import {
  appendFileSync,
  closeSync,
  fstatSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { PhonePlatform } from '../../phone';
import type { Disk } from '../disk';
import { bytesOf, type Foreign, Misuse, Opaque } from '../realm';
import type { Parts } from './expoModules';

const statOf = (path: string) => statSync(path, { throwIfNoEntry: false });

/** Android uses Java's URI parser, which refuses these characters unless they are encoded. */
const REFUSED = /[[\]|^`{}"<>\\ ]/;

/**
 * The size of the largest file that an Android app can read at once, in bytes. Such a file is in memory
 * twice, and an app gets only 256 MB.
 */
const LARGEST_WHOLE = 100e6;

export const uriOf = (path: string) => pathToFileURL(path).href;

/** The files that the app can read: those in its own folders, and copies from a picker. */
export function fileSystem(platform: PhonePlatform, disk: Disk): Parts {
  class Entry extends Opaque {
    protected readonly path: string;
    constructor(protected readonly address: string) {
      super();
      const { pathname, protocol } = new URL(address);
      if (protocol !== 'file:') throw new Misuse(`This phone reads no ${protocol} address yet.`);
      if (platform === 'android' && REFUSED.test(address)) {
        throw new Error(`Illegal character in path: ${address}`);
      }
      this.path = fileURLToPath(`file://${pathname}`);
    }
  }

  function needSpace(bytes: Uint8Array) {
    if (!disk.isFull || bytes.length === 0) return;
    throw new Error(
      platform === 'android'
        ? 'write failed: ENOSPC (No space left on device)'
        : 'You can’t save the file because the volume is out of space.',
    );
  }

  class FileSystemFileHandle extends Opaque {
    readonly #file: number;
    #offset = 0;
    #isOpen = true;
    constructor(
      path: string,
      readonly mode = 'rw',
    ) {
      super();
      // Unlike an iPhone, Android creates a missing file when it is opened for writing.
      const creates = platform === 'android' && mode !== 'r' && !statOf(path);
      this.#file = openSync(path, mode === 'r' ? 'r' : creates ? 'w+' : 'r+');
      if (mode === 'wa') this.#offset = fstatSync(this.#file).size;
      if (mode === 'wt') ftruncateSync(this.#file);
    }
    #require(isAllowed: boolean) {
      if (!this.#isOpen) throw new Error('The file handle is closed');
      if (!isAllowed) throw new Error(`The file was opened with the mode "${this.mode}"`);
    }
    get size() {
      return this.#isOpen ? fstatSync(this.#file).size : null;
    }
    readBytes(length: number) {
      this.#require(this.mode.startsWith('r'));
      const bytes = Buffer.alloc(length);
      const count = readSync(this.#file, bytes, 0, length, this.#offset);
      this.#offset += count;
      return bytes.subarray(0, count);
    }
    writeBytes(content: Foreign) {
      this.#require(this.mode !== 'r');
      const bytes = bytesOf(content);
      needSpace(bytes);
      this.#offset += writeSync(this.#file, bytes, 0, bytes.length, this.#offset);
    }
    close() {
      if (this.#isOpen) closeSync(this.#file);
      this.#isOpen = false;
    }
  }

  class FileSystemFile extends Entry {
    validatePath() {}
    open(mode?: string) {
      return new FileSystemFileHandle(this.path, mode);
    }
    get uri() {
      return this.address.replace(/\/$/, '');
    }
    get exists() {
      return statOf(this.path)?.isFile() ?? false;
    }
    get size() {
      return statOf(this.path)?.size ?? null;
    }
    get modificationTime() {
      const time = statOf(this.path)?.mtimeMs;
      return time === undefined ? null : Math.floor(time);
    }
    get lastModified() {
      return this.modificationTime;
    }
    get type() {
      return null;
    }
    get md5() {
      return createHash('md5').update(readFileSync(this.path)).digest('hex');
    }
    create(options?: Foreign) {
      if (options?.intermediates) mkdirSync(dirname(this.path), { recursive: true });
      writeFileSync(this.path, '', { flag: options?.overwrite ? 'w' : 'wx' });
    }
    write(content: Foreign, options?: Foreign) {
      const bytes =
        typeof content === 'string'
          ? Buffer.from(content, options?.encoding === 'base64' ? 'base64' : 'utf8')
          : bytesOf(content);
      if (platform === 'ios' && options?.append && this.exists && disk.isFull) {
        throw new Misuse(
          'An iPhone with a full disk closes an app that appends to a file like this.',
        );
      }
      needSpace(bytes);
      (options?.append ? appendFileSync : writeFileSync)(this.path, bytes);
    }
    move(to: FileSystemFile, options?: Foreign) {
      if (to.exists && !options?.overwrite) throw new Error('Destination already exists');
      renameSync(this.path, to.path);
    }
    delete() {
      rmSync(this.path);
    }
    bytesSync() {
      if (platform === 'android' && (this.size ?? 0) > LARGEST_WHOLE) {
        throw new Error('java.lang.OutOfMemoryError');
      }
      return readFileSync(this.path);
    }
    bytes() {
      return this.bytesSync();
    }
    textSync() {
      return readFileSync(this.path, 'utf8');
    }
    text() {
      return this.textSync();
    }
    base64Sync() {
      return readFileSync(this.path, 'base64');
    }
    base64() {
      return this.base64Sync();
    }
  }

  class FileSystemDirectory extends Entry {
    validatePath() {}
    get uri() {
      return this.address.replace(/\/?$/, '/');
    }
    get exists() {
      return statOf(this.path)?.isDirectory() ?? false;
    }
    create(options?: Foreign) {
      if (this.exists && options?.idempotent) return;
      if (this.exists) throw new Error('it already exists');
      mkdirSync(this.path, { recursive: options?.intermediates ?? false });
    }
    delete() {
      rmSync(this.path, { recursive: true });
    }
    listAsRecords() {
      return readdirSync(this.path, { withFileTypes: true }).map((entry) => ({
        isDirectory: entry.isDirectory(),
        uri: uriOf(
          `${this.path.replace(/\/$/, '')}/${entry.name}${entry.isDirectory() ? '/' : ''}`,
        ),
      }));
    }
  }

  return {
    FileSystemFile,
    FileSystemFileHandle,
    FileSystemDirectory,
    documentDirectory: uriOf(`${disk.documents}/`),
    cacheDirectory: uriOf(`${disk.cache}/`),
    bundleDirectory: platform === 'android' ? 'asset:///' : 'file:///app/',
    ...(platform === 'ios' && { appleSharedContainers: {} }),
    totalDiskSpace: 100e9,
    availableDiskSpace: 10e9,
  };
}

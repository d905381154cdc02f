import { statSync } from 'node:fs';
import {
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  realpath,
  rename,
  stat,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join, parse, resolve, sep } from 'node:path';
import type { FsDirectoryListing, FsEntry } from '@/model/machine/fsListing';
import { MachineError } from '../errors';

/** Listing this path returns the machine's file-system roots. */
const ROOTS = '__roots__';
const LARGEST_WHOLE_FILE = 20 * 1024 * 1024;

/** Synchronous, because with a promise for each entry a large folder takes five times as long. */
function readDetails(file: string): Pick<FsEntry, 'size' | 'modifiedAt'> {
  try {
    const { size, mtime } = statSync(file);
    return { size, modifiedAt: mtime.toISOString() };
  } catch {
    return { size: 0 };
  }
}

const findEntry = (path: string) => lstat(path).catch(() => null);

/** The files of one folder. Clients see no other files of this computer. */
export class Files {
  /** The most bytes in one answer, even if more were requested. */
  largestChunk = Number.POSITIVE_INFINITY;
  private opened: Promise<string> | undefined;

  constructor(private readonly folder: string) {}

  private get root(): Promise<string> {
    this.opened ??= mkdir(this.folder, { recursive: true }).then(() => realpath(this.folder));
    return this.opened;
  }

  async list(path: string): Promise<FsDirectoryListing> {
    if (path === ROOTS) {
      const root = await this.root;
      return { path: ROOTS, entries: [{ name: basename(root), path: root, isDir: true }] };
    }
    const directory = await this.locate(path);
    const names = await readdir(directory, { withFileTypes: true });
    const entries = names.map((found): FsEntry => {
      const entry = join(directory, found.name);
      const { size, modifiedAt } = readDetails(entry);
      const isDir = found.isDirectory();
      return { name: found.name, path: entry, isDir, modifiedAt, ...(!isDir && { size }) };
    });
    return { path: directory, entries };
  }

  async readPart(path: string, offset: number, length: number) {
    const file = await open(await this.locateFile(path));
    try {
      const { size: totalSize } = await file.stat();
      const buffer = Buffer.alloc(
        Math.max(0, Math.min(length, this.largestChunk, totalSize - offset)),
      );
      const { bytesRead } = await file.read(buffer, 0, buffer.length, offset);
      const data = buffer.subarray(0, bytesRead).toString('base64');
      return { data, length: bytesRead, totalSize };
    } finally {
      await file.close();
    }
  }

  async readWhole(path: string): Promise<{ content: string } | { data: string }> {
    const file = await this.locateFile(path);
    const { size } = await stat(file);
    if (size > LARGEST_WHOLE_FILE) throw new MachineError('file_too_large', { size });
    const bytes = await readFile(file);
    // A file with a zero byte near its beginning is no text.
    return bytes.subarray(0, 8192).includes(0)
      ? { data: bytes.toString('base64') }
      : { content: bytes.toString('utf8') };
  }

  async write(path: string, content: string | Uint8Array): Promise<string> {
    const file = await this.locateNew(path);
    await writeFile(file, content);
    return file;
  }

  /**
   * Writes a file and returns its path. If a different file has this name, the new file's name gets a number.
   * If an identical file exists, nothing is written.
   */
  async writeBeside(path: string, content: Uint8Array): Promise<string> {
    const { dir, name, ext } = parse(path);
    for (let count = 1; ; count += 1) {
      const mark = count === 1 ? '' : `-${count}`;
      const file = await this.locateNew(join(dir, name + mark + ext));
      if (!(await findEntry(file))) return this.write(file, content);
      if ((await readFile(file).catch(() => null))?.equals(content)) return file;
    }
  }

  /** Renames a link itself, not its target. */
  async rename(path: string, newName: string): Promise<void> {
    if (!newName || newName !== basename(newName)) throw new MachineError('invalid_name');
    const folder = await this.locate(dirname(path));
    const [from, to] = [join(folder, basename(path)), join(folder, newName)];
    const entry = await findEntry(from);
    if (!entry) throw new MachineError('no such file or directory');
    // If the file system ignores case, "a" can be renamed to "A" although "A" is found: it is the same
    // file.
    const taken = await findEntry(to);
    if (taken && taken.ino !== entry.ino) throw new MachineError('file already exists');
    await rename(from, to);
  }

  /** Refuses a path at which there is already something. */
  async requireFree(path: string): Promise<void> {
    if (await findEntry(path)) throw new MachineError('file already exists');
  }

  /** Returns the real path for a new file or directory. Creates the folder that will contain it. */
  async locateNew(path: string): Promise<string> {
    const target = await this.absolute(path);
    await this.requireInside(target);
    await mkdir(dirname(target), { recursive: true });
    // The folder, or the file itself, may be a link that leads out of the served folder.
    const parent = await realpath(dirname(target));
    const real = await realpath(target).catch(() => join(parent, basename(target)));
    return this.requireInside(real);
  }

  /** The real path of an existing file or folder. Refuses everything outside the served folder. */
  async locate(path: string): Promise<string> {
    const real = await realpath(await this.absolute(path)).catch(() => {
      throw new MachineError('no such file or directory');
    });
    return this.requireInside(real);
  }

  private async locateFile(path: string): Promise<string> {
    const file = await this.locate(path);
    if ((await stat(file)).isDirectory()) throw new MachineError('EISDIR: not a file');
    return file;
  }

  /** Makes a path absolute. Links in the path are not followed, and nothing has to exist there. */
  async absolute(path: string): Promise<string> {
    const root = await this.root;
    if (path === '~' || path.startsWith('~/')) return join(root, path.slice(1));
    // The path of the served folder may itself contain a link, so it is replaced by the folder's real path.
    if (path === this.folder || path.startsWith(this.folder + sep)) {
      return join(root, path.slice(this.folder.length));
    }
    return resolve(root, path);
  }

  private async requireInside(path: string): Promise<string> {
    const root = await this.root;
    if (path === root || path.startsWith(root + sep)) return path;
    throw new MachineError('permission denied: outside the shared folder');
  }
}

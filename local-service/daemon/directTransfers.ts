import { randomUUID } from 'node:crypto';
import { MachineError } from '../errors';
import type { Files } from './files';
import { inside } from './transfers';

export interface DirectStart {
  name: string;
  targetPath: string;
  totalSize: number;
  /** The files in the folder, if a folder is uploaded. */
  manifest?: { relativePath: string; size: number }[];
}

interface ArrivingFile {
  path: string;
  size: number;
  bytes: Buffer;
}

/** Uploads into a folder that the person has chosen. An interrupted upload can't be resumed. */
export class DirectTransfers {
  /** The keys of `parts` are relative paths in an uploaded folder. For a single file, the key is empty. */
  private readonly open = new Map<string, { path: string; parts: Map<string, ArrivingFile> }>();

  constructor(private readonly files: Files) {}

  async start({ name, targetPath, totalSize, manifest }: DirectStart) {
    if (!targetPath) throw new MachineError('invalid_target_path');
    const path = inside(await this.files.locate(targetPath), name);
    await this.files.requireFree(path);
    const parts = new Map<string, ArrivingFile>();
    for (const { relativePath, size } of manifest ?? [{ relativePath: '', size: totalSize }]) {
      const file = manifest ? inside(path, relativePath) : path;
      parts.set(relativePath, { path: file, size, bytes: Buffer.alloc(0) });
    }
    const transferId = randomUUID();
    this.open.set(transferId, { path, parts });
    return { transferId, path };
  }

  chunk(request: { transferId: string; offset: number; data: string; relativePath?: string }) {
    const file = this.find(request.transferId).parts.get(request.relativePath ?? '');
    if (!file) throw new MachineError('invalid_relative_path');
    if (request.offset !== file.bytes.length) throw new MachineError('transfer_offset_mismatch');
    file.bytes = Buffer.concat([file.bytes, Buffer.from(request.data, 'base64')]);
    return {};
  }

  async finish(transferId: string) {
    const { path, parts } = this.find(transferId);
    const files = [...parts.values()];
    if (files.some(({ bytes, size }) => bytes.length !== size)) {
      throw new MachineError('transfer_size_mismatch');
    }
    await this.files.requireFree(path);
    for (const file of files) await this.files.write(file.path, file.bytes);
    this.open.delete(transferId);
    return { path };
  }

  abort(transferId: string) {
    return { aborted: this.open.delete(transferId) };
  }

  private find(transferId: string) {
    const transfer = this.open.get(transferId);
    if (!transfer) throw new MachineError('transfer_not_found');
    return transfer;
  }
}

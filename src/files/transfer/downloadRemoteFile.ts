import { guessMimeType } from '@/files/fileTypes';
import { archiveRemoteDirectory, zipSaveName } from './archiveRemoteDirectory';
import type { MachineSend, OnProgress } from './machineSend';
import { readRemoteFileBytes } from './readRemoteFile';

/** Saves a file and returns where, as `saveNativeBytes` and `saveByMediaType` do. */
export type SaveFile<Result> = (
  name: string,
  bytes: Uint8Array<ArrayBuffer>,
  mimeType: string,
) => Promise<Result>;

export interface Download<Result> {
  send: MachineSend;
  save: SaveFile<Result>;
  onProgress?: OnProgress;
}

/** Reads a file of a machine, and saves it if all of it has arrived. */
export async function downloadRemoteFile<Result>(
  file: { path: string; name: string; mimeType?: string; rootPath?: string },
  { send, save, onProgress }: Download<Result>,
): Promise<Result> {
  const bytes = await readRemoteFileBytes(send, file.path, onProgress, file.rootPath);
  return save(file.name, bytes, file.mimeType || guessMimeType(file.name));
}

/** Saves a folder as a zip. `zipSaveName` names it, and not the machine. */
export async function downloadRemoteFolder<Result>(
  folder: { path: string; name: string },
  download: Download<Result>,
): Promise<Result> {
  const { path } = await archiveRemoteDirectory(download.send, folder);
  return downloadRemoteFile({ path, name: zipSaveName(folder.name) }, download);
}

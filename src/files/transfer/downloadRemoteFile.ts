import { guessMimeType } from '@/files/fileTypes';
import type { MachineSend } from '@/sync/account/machineAccess';
import { archiveRemoteDirectory, zipSaveName } from './archiveRemoteDirectory';
import type { OnProgress } from './fileRequests';
import { readRemoteFileBytes } from './readRemoteFile';

/** Saves a file on this device and returns the place. Examples: `saveNativeBytes`, `saveByMediaType`. */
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

/** Downloads a file from a machine, and saves it if it has arrived completely. */
export async function downloadRemoteFile<Result>(
  file: { path: string; name: string; mimeType?: string; rootPath?: string },
  { send, save, onProgress }: Download<Result>,
): Promise<Result> {
  const bytes = await readRemoteFileBytes(send, file.path, onProgress, file.rootPath);
  return save(file.name, bytes, file.mimeType || guessMimeType(file.name));
}

/** Saves a folder as a zip. The name comes from `zipSaveName`, not from the machine's answer. */
export async function downloadRemoteFolder<Result>(
  folder: { path: string; name: string },
  download: Download<Result>,
): Promise<Result> {
  const { path } = await archiveRemoteDirectory(download.send, folder);
  return downloadRemoteFile({ path, name: zipSaveName(folder.name) }, download);
}

import type { FsEntry } from '@/model/machine/fsListing';
import { count, nonEmptyText, recordOrEmpty } from '@/model/read/fields';
import type { MachineSend } from '@/sync/account/machineAccess';
import { sendRequest } from './fileRequests';

const FAILED = 'folder_download_failed';

const readEntry = recordOrEmpty<Partial<Pick<FsEntry, 'name' | 'path' | 'size'>>>({
  name: nonEmptyText,
  path: nonEmptyText,
  size: count,
});

/** The file that a machine has created on request. Undefined if its answer contains no path. */
export function readMadeFile(answer: Record<string, unknown>, name: string): FsEntry | undefined {
  const entry = readEntry(answer.entry);
  const path = entry.path ?? nonEmptyText(answer.outputPath);
  return path ? { name, ...entry, path, isDir: false } : undefined;
}

export const zipSaveName = (folderName: string): string =>
  `${folderName.replace(/\.zip$/i, '')}.zip`;

/** Has the machine create a zip of a folder, and returns the zip. */
export async function archiveRemoteDirectory(
  send: MachineSend,
  { path, name }: Pick<FsEntry, 'path' | 'name'>,
): Promise<FsEntry> {
  const answer = await sendRequest(send, 'fs.archive.zip', { path, rootPath: path }, FAILED);
  const zip = readMadeFile(answer, zipSaveName(name));
  if (!zip) throw new Error(FAILED);
  return zip;
}

/** Whether the machine's daemon is too old for the request. */
export const isUnsupportedArchiveZipError = (message: string): boolean =>
  /unknown method|method not found|not supported/i.test(message);

import { getMimeType } from '@/files/fileTypes';
import { bytesToBase64 } from '@/model/text/base64';
import { readFileBytes } from '@/platform/files';

const ON_DEVICE = /^(file|content|blob):/i;

/** Returns a URL for `data`, which is base64 or already a URL. */
export const addressOfData = (data: string, mimeType: string): string =>
  /^data:/i.test(data) || ON_DEVICE.test(data) ? data : `data:${mimeType};base64,${data}`;

export const getDataUrl = (name: string, data: string): string =>
  addressOfData(data, getMimeType(name));

/** Turns the address of a local file into a data URL, because a locked frame can't read files. */
export async function withInlinedFile(uri: string, mimeType: string): Promise<string> {
  if (!ON_DEVICE.test(uri)) return uri;
  // The address of a thumbnail ends in a version, which isn't part of the file's name.
  const bytes = await readFileBytes(uri.replace(/\?v=\d+$/, ''));
  return `data:${mimeType};base64,${bytesToBase64(bytes)}`;
}

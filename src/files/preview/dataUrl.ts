import { getMimeType } from '@/files/fileTypes';
import { bytesToBase64 } from '@/model/text/base64';
import { readFileBytes } from '@/platform/files';

const ON_DEVICE = /^(file|content|blob):/i;

/** `data` is base64, or an address already. */
export const addressOfData = (data: string, mimeType: string): string =>
  /^data:/i.test(data) || ON_DEVICE.test(data) ? data : `data:${mimeType};base64,${data}`;

export const getDataUrl = (name: string, data: string): string =>
  addressOfData(data, getMimeType(name));

/** A locked frame can read no file of this device: it is handed the bytes in the address's place. */
export async function inlined(uri: string, mimeType: string): Promise<string> {
  if (!ON_DEVICE.test(uri)) return uri;
  // A thumbnail's address ends in its version, which is no part of the file's name.
  const bytes = await readFileBytes(uri.replace(/\?v=\d+$/, ''));
  return `data:${mimeType};base64,${bytesToBase64(bytes)}`;
}

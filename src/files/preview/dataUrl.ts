import { byExtension } from '@/files/transfer/fileNames';
import { bytesToBase64 } from '@/model/text/base64';
import { getExt } from '@/model/text/fileName';
import { readFileBytes } from '@/platform/files';

const MIME_TYPES = byExtension<string>({
  'image/png': 'png',
  'image/jpeg': 'jpg jpeg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/svg+xml': 'svg',
  'application/pdf': 'pdf',
  'audio/mpeg': 'mp3',
  'audio/mp4': 'm4a',
  'audio/aac': 'aac',
  'audio/wav': 'wav',
  'audio/ogg': 'ogg oga',
  'audio/flac': 'flac',
  'audio/opus': 'opus',
  'video/mp4': 'mp4 m4v',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'video/x-msvideo': 'avi',
});

/** The type under which a file is drawn or played. */
export const getMimeType = (name: string): string =>
  MIME_TYPES.get(getExt(name)) ?? 'application/octet-stream';

const ON_DEVICE = /^(file|content|blob):/i;

/** `data` is base64, or an address already. */
export const getDataUrl = (name: string, data: string): string =>
  /^data:/i.test(data) || ON_DEVICE.test(data) ? data : `data:${getMimeType(name)};base64,${data}`;

/** A locked frame can read no file of this device: it is handed the bytes in the address's place. */
export async function inlined(uri: string, mimeType: string): Promise<string> {
  if (!ON_DEVICE.test(uri)) return uri;
  // A thumbnail's address ends in its version, which is no part of the file's name.
  const bytes = await readFileBytes(uri.replace(/\?v=\d+$/, ''));
  return `data:${mimeType};base64,${bytesToBase64(bytes)}`;
}

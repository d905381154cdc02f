import { base64ToBytes } from '@/model/text/base64';
import { PROTOCOL_ERROR, ProjectFsClientError, READ_TOO_LARGE } from './projectFsError';

export const PROJECT_PREVIEW_MAX_BYTES = 25 * 1024 * 1024;

/** Joins the chunks of a file. Their bytes must fill the announced size exactly. */
export function decodeBase64Chunks(
  chunks: readonly string[],
  totalSize: number,
): Uint8Array<ArrayBuffer> {
  if (!Number.isSafeInteger(totalSize) || totalSize < 0 || totalSize > PROJECT_PREVIEW_MAX_BYTES) {
    throw new ProjectFsClientError('remote', READ_TOO_LARGE);
  }
  const bytes = new Uint8Array(totalSize);
  let filled = 0;
  try {
    for (const chunk of chunks) {
      const part = base64ToBytes(chunk);
      bytes.set(part, filled);
      filled += part.length;
    }
    if (filled === totalSize) return bytes;
  } catch {
    // The chunk is not base64, or holds more bytes than were announced.
  }
  throw new ProjectFsClientError('protocol', PROTOCOL_ERROR);
}

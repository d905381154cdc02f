import { IMAGE_PREVIEW_MAX_SIZE } from './previewLimits';

/** A machine's answer to "fs.read" for a range. Numbers may arrive as texts. */
export interface FileChunk {
  /** Base64. */
  data?: string;
  /** Bytes in this chunk; may be fewer than were asked for. */
  length?: number | string;
  /** Bytes in the whole file. Without it, the first chunk is the file. */
  totalSize?: number | string;
}

export interface ChunkedFile {
  maxSize: number;
  readChunk(offset: number): Promise<FileChunk>;
}

export class PreviewTooLargeError extends Error {
  override readonly name = 'PreviewTooLargeError';

  constructor(
    readonly size: number,
    readonly limit = IMAGE_PREVIEW_MAX_SIZE,
  ) {
    super(`preview_too_large:${size}`);
  }
}

/** The chunks that have arrived do not make up the whole file. */
export class PreviewIncompleteError extends Error {
  override readonly name = 'PreviewIncompleteError';

  constructor(reason: 'preview_incomplete' | 'preview_size_changed' = 'preview_incomplete') {
    super(reason);
  }
}

/** Hands the file's chunks to `take` in order, and returns the number of its bytes. */
export async function readFileChunks(
  { maxSize, readChunk }: ChunkedFile,
  take: (base64: string) => unknown,
): Promise<number> {
  let offset = 0;
  let knownSize = 0;
  for (;;) {
    const chunk = await readChunk(offset);
    const length = Number(chunk.length) || 0;
    const totalSize = Number(chunk.totalSize) || 0;
    if (totalSize > maxSize) throw new PreviewTooLargeError(totalSize, maxSize);
    if (knownSize && totalSize && totalSize !== knownSize) {
      throw new PreviewIncompleteError('preview_size_changed');
    }
    knownSize ||= totalSize;
    if (chunk.data) await take(chunk.data);
    else if (length > 0) throw new PreviewIncompleteError();
    offset += length;
    if (length <= 0 || offset >= totalSize) break;
  }
  if (knownSize && offset !== knownSize) throw new PreviewIncompleteError();
  return offset;
}

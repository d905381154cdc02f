import { type Foreign, fromApp } from '../realm';
import type { Parts } from './reactModules';

interface Piece {
  blobId: string;
  offset: number;
  size: number;
}

/** Stores the bytes of each `Blob`, which React Native keeps outside the script engine. */
export function blobs(): Parts {
  const kept = new Map<string, Buffer>();
  const read = ({ blobId, offset, size }: Piece) =>
    (kept.get(blobId) ?? Buffer.alloc(0)).subarray(offset, offset + size);
  const quiet = () => {};
  return {
    BlobModule: {
      getConstants: () => ({ BLOB_URI_SCHEME: 'content', BLOB_URI_HOST: null }),
      createFromParts(parts: Foreign, id: string) {
        const pieces = fromApp<{ type: string; data: string | Piece }[]>(parts);
        const bytes = pieces.map(({ data }) =>
          typeof data === 'string' ? Buffer.from(data) : read(data),
        );
        kept.set(id, Buffer.concat(bytes));
      },
      release: (id: string) => void kept.delete(id),
      addNetworkingHandler: quiet,
      addWebSocketHandler: quiet,
      removeWebSocketHandler: quiet,
    },
    FileReaderModule: {
      readAsText: async (data: Foreign, encoding: BufferEncoding) => read(data).toString(encoding),
      readAsDataURL: async (data: Foreign) =>
        `data:${data.type || 'application/octet-stream'};base64,${read(data).toString('base64')}`,
    },
  };
}

import * as read from '@/model/read/fields';
import { type DesktopSessionFilesFacet, getDesktopFacet } from '@/platform/desktopHost/bridge';
import { DesktopHostError, unwrapDesktopResult } from '@/platform/desktopHost/call';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';

export const DESKTOP_SESSION_FILE_CHUNK_BYTES = 256 * 1024;
export const DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES = 20 * 1024 * 1024;
export const DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES = 512 * 1024;

export const LISTING_PAGE = 200;

/** The account, machine and session whose files are requested. */
export interface DesktopSessionFileScope {
  accountId: string;
  machineId: string;
  sessionId: string;
  /** The session's working directory, if it has one. */
  rootPath?: string;
}

export interface DesktopSessionFileEntry {
  name: string;
  path: string;
  isDir: boolean;
  modifiedAt?: string | number;
}

export interface DesktopSessionFileListing {
  /** The folder's path as the machine resolved it. */
  path: string;
  entries: DesktopSessionFileEntry[];
  /** Where the next page begins. Null after the last page. */
  nextCursor: number | null;
}

export interface DesktopSessionFileDownload {
  /** Whether the person closed the dialog without choosing where to save the file. */
  canceled: boolean;
  name: string;
  /** Identifies the saved copy to the host. */
  handle: unknown;
}

class DesktopSessionFilesError extends DesktopHostError {
  override name = 'DesktopSessionFilesError';
}

const invalid = (message: string) => new DesktopSessionFilesError('INVALID_OUTPUT', message);

export function requireDesktopSessionFilesBridge(): DesktopSessionFilesFacet {
  const files = getDesktopFacet('sessionFiles', ['list', 'read', 'download', 'reveal']);
  if (files) return files;
  throw new DesktopSessionFilesError(
    'BRIDGE_UNAVAILABLE',
    'Desktop Session file bridge is unavailable.',
  );
}

async function ask(
  operation: keyof DesktopSessionFilesFacet,
  request: Record<string, unknown>,
): Promise<unknown> {
  const answer = await requireDesktopSessionFilesBridge()[operation](request);
  return unwrapDesktopResult(
    answer,
    DesktopSessionFilesError,
    'Desktop Session file request failed.',
  );
}

const readListing = read.record<DesktopSessionFileListing>({
  path: read.id,
  entries: read.needed(
    read.listOf(
      read.record<DesktopSessionFileEntry>({
        name: read.id,
        path: read.id,
        isDir: read.orElse(read.flag, false),
        modifiedAt: (value) => read.text(value) ?? read.number(value),
      }),
    ),
  ),
  nextCursor: read.orNull(read.number),
});

export async function listDesktopSessionFiles(
  scope: DesktopSessionFileScope,
  path: string,
  cursor = 0,
): Promise<DesktopSessionFileListing> {
  const listing = readListing(await ask('list', { ...scope, path, cursor, limit: LISTING_PAGE }));
  if (!listing) throw invalid('Desktop Session file listing is invalid.');
  return listing;
}

/** Returns the whole file, never a part of it. Fails as soon as `isWanted` returns false. */
export async function readDesktopSessionFilePreview(
  scope: DesktopSessionFileScope,
  path: string,
  maxBytes: number,
  isWanted: () => boolean = () => true,
): Promise<Uint8Array<ArrayBuffer>> {
  let whole: Uint8Array<ArrayBuffer> | undefined;
  for (let offset = 0; ; ) {
    const request = { ...scope, path, offset, limitBytes: DESKTOP_SESSION_FILE_CHUNK_BYTES };
    const chunk = readChunk(await ask('read', request));
    if (chunk && chunk.totalSize > maxBytes)
      throw new PreviewTooLargeError(chunk.totalSize, maxBytes);
    whole ??= new Uint8Array(chunk?.totalSize ?? 0);
    const end = offset + (chunk?.bytes.length ?? 0);
    // Each chunk must begin where the last one has ended, and the file's size must not have changed.
    const fits =
      chunk?.offset === offset &&
      chunk.totalSize === whole.length &&
      end <= whole.length &&
      (chunk.nextOffset === null ||
        (chunk.nextOffset === end && offset < end && end < whole.length));
    if (!fits) throw invalid('Desktop Session file preview response is invalid.');

    whole.set(chunk.bytes, offset);
    if (chunk.nextOffset === null) {
      if (end !== whole.length) throw invalid('Desktop Session file preview is incomplete.');
      return whole;
    }
    if (!isWanted()) throw invalid('Desktop Session file preview is incomplete.');
    offset = end;
  }
}

const readChunk = read.record<{
  offset: number;
  bytes: Uint8Array;
  totalSize: number;
  nextOffset: number | null;
}>({
  offset: read.needed(read.count),
  bytes: read.needed((value) => (value instanceof Uint8Array ? value : undefined)),
  totalSize: read.needed(read.count),
  nextOffset: read.needed(read.nullable(read.count)),
});

/** Saves a copy in a place that the person chooses. */
export const downloadDesktopSessionFile = async (
  scope: DesktopSessionFileScope,
  path: string,
  name: string,
): Promise<DesktopSessionFileDownload> =>
  (await ask('download', { ...scope, path, name })) as DesktopSessionFileDownload;

/** Shows a saved copy in the system's file manager. */
export async function revealDesktopSessionFile(handle: unknown): Promise<void> {
  await ask('reveal', { handle });
}

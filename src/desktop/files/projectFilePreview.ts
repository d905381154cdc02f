import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import { PROJECT_PREVIEW_MAX_BYTES } from '@/files/project-fs/decodeBase64Chunks';
import type { ProjectFsClient } from '@/files/project-fs/projectFsClient';
import {
  isStaleRequest,
  PROTOCOL_ERROR,
  ProjectFsClientError,
  READ_TOO_LARGE,
  rejectionOf,
} from '@/files/project-fs/projectFsError';
import type { ProjectFsEntry, ProjectFsReadChunk } from '@/files/project-fs/projectFsProtocol';
import { base64ToBytes } from '@/model/text/base64';
import type { DesktopSavedFile, saveDesktopFileStream } from '@/platform/desktopHost/files';
import type { ProjectFilePreview, ProjectFilesUiAction } from './projectFilesUi';

const CHUNK_BYTES = 262_144;

export interface PreviewPorts {
  saveStream: typeof saveDesktopFileStream;
  addressOf(file: Blob): string;
  revoke(address: string): void;
  /** Returns the focus to the control that opened the preview. */
  focus(testId: string): void;
}

/** The model that holds the preview's state. */
interface Owner {
  preview(): ProjectFilePreview | null;
  dispatch(action: ProjectFilesUiAction): void;
}

/** Turns each chunk into its own blob, because converting a whole file at once would freeze the window. */
const pieceOf = ({ dataBase64 }: ProjectFsReadChunk) => new Blob([base64ToBytes(dataBase64)]);

/** Joins the chunks of one read. Returns null unless they cover the whole file without a gap. */
function wholeOf(chunks: readonly ProjectFsReadChunk[], pieces = chunks.map(pieceOf)): Blob | null {
  const hasNoGap = chunks.every(({ offset }, at) => offset === (chunks[at - 1]?.nextOffset ?? 0));
  const last = chunks.at(-1);
  if (!hasNoGap || last?.nextOffset !== null) return null;
  const whole = new Blob(pieces);
  return whole.size === last.totalSize ? whole : null;
}

/**
 * Always reads the whole file, because chunks that were read earlier may belong to an older version of the
 * file.
 */
async function readWhole(
  client: ProjectFsClient,
  { handle, size = 0 }: ProjectFsEntry,
  isCurrent: () => boolean,
): Promise<{ chunks: readonly ProjectFsReadChunk[]; whole: Blob }> {
  const chunks: ProjectFsReadChunk[] = [];
  const pieces: Blob[] = [];
  let totalSize = size;
  for (let next: number | null = 0; next !== null; ) {
    if (totalSize > PROJECT_PREVIEW_MAX_BYTES) {
      throw new ProjectFsClientError('remote', READ_TOO_LARGE);
    }
    const chunk = await client.read({
      fileHandle: handle,
      offset: next,
      limitBytes: CHUNK_BYTES,
      encoding: 'binary',
    });
    if (!isCurrent()) throw new ProjectFsClientError('stale');
    chunks.push(chunk);
    pieces.push(pieceOf(chunk));
    ({ nextOffset: next, totalSize } = chunk);
  }
  const whole = wholeOf(chunks, pieces);
  if (!whole) throw new ProjectFsClientError('protocol', PROTOCOL_ERROR);
  return { chunks, whole };
}

/** The open file. Only one file can be open at a time, whatever its project. */
export function createProjectFilePreview(ports: PreviewPorts, { preview, dispatch }: Owner) {
  let requests = 0;
  let bytesAddress: string | null = null;

  function releaseBytes(): void {
    if (bytesAddress) ports.revoke(bytesAddress);
    bytesAddress = null;
  }

  function drop(): void {
    releaseBytes();
    dispatch({ type: 'preview_closed' });
  }

  return {
    releaseBytes,

    /**
     * Opens a file. If the file was read earlier, that version is shown at once, and replaced if the file
     * has changed.
     */
    async open(
      client: ProjectFsClient,
      projectId: string,
      entry: ProjectFsEntry,
      returnFocusTestId?: string,
    ): Promise<void> {
      const requestId = ++requests;
      const isCurrent = () => preview()?.requestId === requestId;
      releaseBytes();
      const { handle: fileHandle, name: filename } = entry;
      dispatch({
        type: 'preview_started',
        preview: { projectId, fileHandle, filename, requestId, returnFocusTestId },
      });
      const end = (outcome: Extract<ProjectFilesUiAction, { type: 'preview_ended' }>['outcome']) =>
        dispatch({ type: 'preview_ended', requestId, outcome });
      async function show(whole: Blob): Promise<void> {
        const type = getPreviewFileType(filename);
        const isText = type !== 'unknown' && !isDrawnFromBytes(type);
        if (isText) return end({ content: await whole.text() });
        if (!isCurrent()) return;
        releaseBytes();
        bytesAddress = ports.addressOf(whole);
        end({ data: bytesAddress });
      }

      const readBefore = client.getState().reads[fileHandle] ?? [];
      const shown = wholeOf(readBefore);
      if (shown) await show(shown);
      try {
        const { chunks, whole } = await readWhole(client, entry, isCurrent);
        const isSame = chunks.every(
          ({ dataBase64 }, at) => dataBase64 === readBefore[at]?.dataBase64,
        );
        if (!shown || !isSame || chunks.length !== readBefore.length) await show(whole);
      } catch (error) {
        const rejection = rejectionOf(error);
        // If a retry could succeed, the earlier version stays visible. Otherwise the error replaces it.
        if (!isStaleRequest(error) && !(shown && rejection.retryable)) end({ error: rejection });
      }
    },

    /** Closes the preview without moving the focus, for a caller that sets the focus itself. */
    drop,

    close(): void {
      const returnFocusTestId = preview()?.returnFocusTestId;
      drop();
      if (returnFocusTestId) ports.focus(returnFocusTestId);
    },

    /** Reads the file again, directly into the copy that the person saves. Null if the person cancels. */
    save(
      client: ProjectFsClient,
      { requestId, fileHandle, filename }: ProjectFilePreview,
    ): Promise<DesktopSavedFile | null> {
      return ports.saveStream(
        filename,
        async (offset, limitBytes) => {
          const chunk = await client.read({ fileHandle, offset, limitBytes, encoding: 'binary' });
          return { ...chunk, bytes: base64ToBytes(chunk.dataBase64) };
        },
        { isCurrent: () => preview()?.requestId === requestId },
      );
    },
  };
}

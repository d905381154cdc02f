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
  /** Gives the focus back to what had opened the preview. */
  focus(testId: string): void;
}

interface Owner {
  preview(): ProjectFilePreview | null;
  dispatch(action: ProjectFilesUiAction): void;
}

/** Each piece becomes a blob by itself: taking over a whole file at once would stop the window. */
const pieceOf = ({ dataBase64 }: ProjectFsReadChunk) => new Blob([base64ToBytes(dataBase64)]);

async function readWhole(
  client: ProjectFsClient,
  { handle, size = 0 }: ProjectFsEntry,
  isCurrent: () => boolean,
): Promise<Blob> {
  const held = client.getState().reads[handle] ?? [];
  const parts = held.map(pieceOf);
  let next = held.length > 0 ? (held.at(-1)?.nextOffset ?? null) : 0;
  let totalSize = held[0]?.totalSize ?? size;
  while (next !== null) {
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
    parts.push(pieceOf(chunk));
    ({ nextOffset: next, totalSize } = chunk);
  }
  const whole = new Blob(parts);
  if (whole.size !== totalSize) throw new ProjectFsClientError('protocol', PROTOCOL_ERROR);
  return whole;
}

/** The one file of all projects that is looked at. */
export function createProjectFilePreview(ports: PreviewPorts, { preview, dispatch }: Owner) {
  let requests = 0;
  let bytesAddress: string | null = null;

  function forgetBytes(): void {
    if (bytesAddress) ports.revoke(bytesAddress);
    bytesAddress = null;
  }

  return {
    forgetBytes,

    async open(
      client: ProjectFsClient,
      projectId: string,
      entry: ProjectFsEntry,
      returnFocusTestId?: string,
    ): Promise<void> {
      const requestId = ++requests;
      const isCurrent = () => preview()?.requestId === requestId;
      forgetBytes();
      const { handle: fileHandle, name: filename } = entry;
      dispatch({
        type: 'preview_started',
        preview: { projectId, fileHandle, filename, requestId, returnFocusTestId },
      });
      const end = (outcome: Extract<ProjectFilesUiAction, { type: 'preview_ended' }>['outcome']) =>
        dispatch({ type: 'preview_ended', requestId, outcome });
      try {
        const whole = await readWhole(client, entry, isCurrent);
        const type = getPreviewFileType(filename);
        const isText = type !== 'unknown' && !isDrawnFromBytes(type);
        if (isText) return end({ content: await whole.text() });
        if (!isCurrent()) return;
        bytesAddress = ports.addressOf(whole);
        end({ data: bytesAddress });
      } catch (error) {
        if (!isStaleRequest(error)) end({ error: rejectionOf(error) });
      }
    },

    close(): void {
      const returnFocusTestId = preview()?.returnFocusTestId;
      forgetBytes();
      dispatch({ type: 'preview_closed' });
      if (returnFocusTestId) ports.focus(returnFocusTestId);
    },

    /** Reads the file once more, straight to where the person saves it; null when they don't. */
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

import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import type { ProjectEntry, ProjectFsClient } from '@/files/project-fs/projectFsClient';
import {
  FILE_CHANGED,
  isStaleRequest,
  ProjectFsClientError,
  READ_TOO_LARGE,
  rejectionOf,
  staleRequest,
} from '@/files/project-fs/projectFsError';
import { base64ToBytes } from '@/model/text/base64';
import type { DesktopSavedFile, saveDesktopFileStream } from '@/platform/desktopHost/files';
import type { ProjectFilePreview, ProjectFilesUiAction } from './projectFilesUi';

const MAX_BYTES = 25 * 1024 * 1024;
const CHUNK_BYTES = 262_144;

export interface PreviewPorts {
  saveStream: typeof saveDesktopFileStream;
  addressOf(file: Blob): string;
  /** Returns the focus to the control that opened the preview. */
  focus(testId: string): void;
}

/** The model that holds the preview's state. */
interface Owner {
  preview(): ProjectFilePreview | null;
  dispatch(action: ProjectFilesUiAction): void;
}

async function readWhole(
  client: ProjectFsClient,
  { path, size = 0 }: ProjectEntry,
  isCurrent: () => boolean,
): Promise<{ whole: Blob; hasChanged: boolean }> {
  // Each chunk becomes its own blob, because converting a whole file at once would freeze the window.
  const pieces: Blob[] = [];
  let totalSize = size;
  let hasChanged = false;
  for (let next: number | null = 0; next !== null; ) {
    if (totalSize > MAX_BYTES) throw new ProjectFsClientError(READ_TOO_LARGE);
    const chunk = await client.read(path, next, CHUNK_BYTES);
    if (!isCurrent()) throw staleRequest();
    hasChanged ||= next > 0 && chunk.totalSize !== totalSize;
    pieces.push(new Blob([base64ToBytes(chunk.dataBase64)]));
    ({ nextOffset: next, totalSize } = chunk);
  }
  const whole = new Blob(pieces);
  // The file has become shorter than the part that was already read.
  if (whole.size !== totalSize) throw new ProjectFsClientError(FILE_CHANGED);
  return { whole, hasChanged };
}

/** The open file. Only one file can be open at a time, whatever its project. */
export function createProjectFilePreview(ports: PreviewPorts, { preview, dispatch }: Owner) {
  let requests = 0;

  const drop = () => dispatch({ type: 'preview_closed' });

  return {
    /**
     * Reads a file and shows it. If the same file is open already, what was read before stays visible until
     * the new version has arrived.
     */
    async open(
      client: ProjectFsClient,
      projectId: string,
      file: ProjectEntry,
      returnFocusTestId?: string,
    ): Promise<void> {
      const requestId = ++requests;
      const isCurrent = () => preview()?.requestId === requestId;
      dispatch({
        type: 'preview_started',
        preview: { projectId, file, requestId, returnFocusTestId },
      });
      try {
        const { whole, hasChanged } = await readWhole(client, file, isCurrent);
        const type = getPreviewFileType(file.name);
        const isText = type !== 'unknown' && !isDrawnFromBytes(type);
        const content = isText ? await whole.text() : null;
        if (!isCurrent()) return;
        const data = isText ? null : ports.addressOf(whole);
        const error = hasChanged ? FILE_CHANGED : null;
        dispatch({ type: 'preview_succeeded', requestId, read: { content, data, error } });
      } catch (error) {
        if (isStaleRequest(error)) return;
        dispatch({ type: 'preview_failed', requestId, error: rejectionOf(error) });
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
      { requestId, file }: ProjectFilePreview,
    ): Promise<DesktopSavedFile | null> {
      return ports.saveStream(
        file.name,
        async (offset, limitBytes) => {
          const chunk = await client.read(file.path, offset, limitBytes);
          return { ...chunk, bytes: base64ToBytes(chunk.dataBase64) };
        },
        { isCurrent: () => preview()?.requestId === requestId },
      );
    },
  };
}

import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import type { FilePreviewRequest } from '@/files/panel/filePanelModel';
import type { PreviewFile } from '@/files/panel/filePreviewController';
import { describeFailed, describeFailure } from '@/i18n/describeFailure';
import { currentOnly } from '@/model/async/currentOnly';
import { errorMessage } from '@/model/failure/errorMessage';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { readable } from '@/model/screen/screenModel';
import { bytesToBase64 } from '@/model/text/base64';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';
import {
  DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES,
  DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES,
  type DesktopSessionFileDownload,
  type DesktopSessionFileEntry,
  type DesktopSessionFileScope,
  downloadDesktopSessionFile,
  listDesktopSessionFiles,
  readDesktopSessionFilePreview,
  revealDesktopSessionFile,
} from './desktopSessionFiles';

export interface DesktopFilePreviewState {
  file: PreviewFile;
  content: string | null;
  /** The bytes of what is drawn from them, in base64. */
  data: string | null;
  loading: boolean;
  error: string;
  /** Reading the file again would end the same way. */
  isFinal?: boolean;
}

export interface DesktopFileNotice {
  kind: 'success' | 'error';
  message: string;
}

export interface SessionFilesState {
  /** The folder whose entries these are. */
  path: string;
  /** The one that was asked for last. */
  requestedPath: string;
  /** The working directory as the machine resolved it: nothing leads up from there. */
  floor: string;
  entries: readonly DesktopSessionFileEntry[];
  nextCursor: number | null;
  /** Which part of a folder is on its way. */
  loading: 'folder' | 'more' | null;
  listingError: string;
  /** Covers the folder. */
  preview: DesktopFilePreviewState | null;
  downloading: boolean;
  /** The copy that can be shown in its folder. */
  saved: DesktopSessionFileDownload | null;
  notice: DesktopFileNotice | null;
}

const NOTHING = { content: null, data: null, error: '' };
const NOT_SAVED = { downloading: false, saved: null, notice: null };

export type SessionFiles = ReturnType<typeof createSessionFiles>;

/** The files of one session, read through the desktop's host: a folder, and one file over it. */
export function createSessionFiles(scope: DesktopSessionFileScope, t: TFunction) {
  const workDir = scope.rootPath || '~';
  const store = createStore<SessionFilesState>()(() => ({
    path: workDir,
    requestedPath: workDir,
    floor: '',
    entries: [],
    nextCursor: null,
    loading: 'folder',
    listingError: '',
    preview: null,
    ...NOT_SAVED,
  }));
  const { getState, setState } = store;
  /** Each has one request that counts. */
  const lanes = {
    folder: currentOnly(),
    preview: currentOnly(),
    download: currentOnly(),
    reveal: currentOnly(),
  };

  function forgetCopy(): void {
    lanes.download.cancel();
    lanes.reveal.cancel();
    setState(NOT_SAVED);
  }

  function closePreview(): void {
    lanes.preview.cancel();
    forgetCopy();
    setState({ preview: null });
  }

  async function list(path: string, cursor = 0): Promise<void> {
    if (cursor === 0) closePreview();
    const isCurrent = lanes.folder.begin();
    const loading = cursor === 0 ? 'folder' : 'more';
    setState({ loading, listingError: '', requestedPath: path });
    try {
      const listing = await listDesktopSessionFiles(scope, path, cursor);
      if (!isCurrent()) return;
      setState(({ floor, entries }) => ({
        path: listing.path,
        requestedPath: listing.path,
        floor: floor || (path === scope.rootPath && cursor === 0 ? listing.path : ''),
        entries: cursor === 0 ? listing.entries : joined(entries, listing.entries),
        nextCursor: listing.nextCursor,
        loading: null,
      }));
    } catch (error) {
      if (!isCurrent()) return;
      setState({ loading: null, listingError: describeFailure(error, t('load_dir_failed')) });
    }
  }

  async function read(file: PreviewFile, isCurrent: () => boolean) {
    const isDrawn = isDrawnFromBytes(getPreviewFileType(file.name));
    const bytes = await readDesktopSessionFilePreview(
      scope,
      file.path,
      isDrawn
        ? DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES
        : DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES,
      isCurrent,
    );
    if (isDrawn) return { ...NOTHING, data: bytesToBase64(bytes) };
    try {
      return { ...NOTHING, content: new TextDecoder('utf-8', { fatal: true }).decode(bytes) };
    } catch {
      return { ...NOTHING, error: t('preview_not_supported'), isFinal: true };
    }
  }

  async function open(file: PreviewFile): Promise<void> {
    forgetCopy();
    const isCurrent = lanes.preview.begin();
    const { preview } = getState();
    // A file that is read again stays in view, and keeps its place.
    const held = preview?.file.path === file.path && !preview.loading && !preview.error;
    setState({ preview: held ? { ...preview, file } : { ...NOTHING, file, loading: true } });
    try {
      const contents = await read(file, isCurrent);
      if (isCurrent()) setState({ preview: { ...contents, file, loading: false } });
    } catch (failure) {
      if (!isCurrent()) return;
      // A link does not tell whether it leads to a folder.
      if (isDirectoryReadError(errorMessage(failure))) return list(file.path);
      const error = describeFailure(failure, t('desktop_file_preview_failed'));
      const isFinal = failure instanceof PreviewTooLargeError;
      setState({ preview: { ...NOTHING, file, loading: false, error, isFinal } });
    }
  }

  return {
    ...readable(store),

    start: () => list(workDir),
    stop(): void {
      for (const lane of Object.values(lanes)) lane.cancel();
    },

    list,
    open,
    closePreview,

    showMore(): void {
      const { path, nextCursor, loading } = getState();
      if (nextCursor !== null && !loading) void list(path, nextCursor);
    },

    async applyRequest({ path, name, kind, line, endLine }: FilePreviewRequest): Promise<void> {
      if (path) await (kind === 'folder' ? list(path) : open({ path, name, line, endLine }));
    },

    /** What is shown may have changed. */
    reload(): Promise<void> {
      const { preview, path } = getState();
      return preview ? open(preview.file) : list(path);
    },

    /** Asks again for whatever has failed. */
    async retry(): Promise<void> {
      const { preview, listingError, requestedPath } = getState();
      if (preview?.error) await (preview.isFinal || open(preview.file));
      else if (listingError && !preview) await list(requestedPath);
    },

    async download(): Promise<void> {
      const { preview, downloading } = getState();
      if (!preview || downloading) return;
      const { name, path } = preview.file;
      const isCurrent = lanes.download.begin();
      setState({ ...NOT_SAVED, downloading: true });
      try {
        const saved = await downloadDesktopSessionFile(scope, path, name);
        if (!isCurrent()) return;
        const message = t('download_saved_to_selected_location', { name: saved.name });
        setState(
          saved.canceled
            ? NOT_SAVED
            : { saved, downloading: false, notice: { kind: 'success', message } },
        );
      } catch (error) {
        if (!isCurrent()) return;
        const message = describeFailed(t('download_failed', { name }), error);
        setState({ downloading: false, notice: { kind: 'error', message } });
      }
    },

    async reveal(): Promise<void> {
      const { saved } = getState();
      if (!saved) return;
      const isCurrent = lanes.reveal.begin();
      try {
        await revealDesktopSessionFile(saved.handle);
      } catch (error) {
        if (!isCurrent()) return;
        setState({
          notice: { kind: 'error', message: describeFailure(error, t('error_unknown')) },
        });
      }
    },
  };
}

/** A folder that has changed between two pages may tell an entry twice. */
function joined(
  before: readonly DesktopSessionFileEntry[],
  more: readonly DesktopSessionFileEntry[],
): DesktopSessionFileEntry[] {
  const known = new Set(before.map(({ path }) => path));
  return [...before, ...more.filter(({ path }) => !known.has(path))];
}

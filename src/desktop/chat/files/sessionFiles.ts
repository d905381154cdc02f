import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { entriesOfPages } from '@/files/entriesOfPages';
import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import { failedRead, NOTHING_READ, type PreviewCacheEntry } from '@/files/preview/previewEntry';
import type { FilePreviewRequest, PreviewFile } from '@/files/preview/previewRequest';
import { describeFailure } from '@/i18n/describeFailure';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { bytesToBase64 } from '@/model/text/base64';
import {
  DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES,
  DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES,
  type DesktopSessionFileEntry,
  type DesktopSessionFileScope,
  listDesktopSessionFiles,
  readDesktopSessionFilePreview,
} from './desktopSessionFiles';
import { createSavedCopy } from './savedCopy';

export interface DesktopFilePreviewState extends PreviewCacheEntry {
  file: PreviewFile;
  loading: boolean;
}

export interface SessionFilesState {
  /** The folder to which `entries` belong. */
  path: string;
  /** The folder that was requested last. */
  requestedPath: string;
  /** The working directory, as the machine resolved it. The person can't go to a folder above it. */
  floor: string;
  entries: readonly DesktopSessionFileEntry[];
  nextCursor: number | null;
  /** What is loading: a folder, or one more page of the same folder. */
  loading: 'folder' | 'more' | null;
  listingError: string;
  /** The open file. It covers the folder. */
  preview: DesktopFilePreviewState | null;
}

export type SessionFiles = ReturnType<typeof createSessionFiles>;

/**
 * The files of one session, read through the desktop's host. Shows one folder, or an open file that covers
 * the folder.
 */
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
  }));
  const { getState, setState } = store;
  const copy = createSavedCopy(scope, t);
  const listings = currentOnly();
  const reads = currentOnly();

  function closePreview(): void {
    reads.cancel();
    copy.reset();
    setState({ preview: null });
  }

  async function list(path: string, cursor = 0): Promise<void> {
    if (cursor === 0) closePreview();
    const isCurrent = listings.begin();
    const loading = cursor === 0 ? 'folder' : 'more';
    setState({ loading, listingError: '', requestedPath: path });
    try {
      const listing = await listDesktopSessionFiles(scope, path, cursor);
      if (!isCurrent()) return;
      setState(({ floor, entries }) => ({
        path: listing.path,
        requestedPath: listing.path,
        floor: floor || (path === scope.rootPath && cursor === 0 ? listing.path : ''),
        entries: cursor === 0 ? listing.entries : entriesOfPages(entries, listing.entries),
        nextCursor: listing.nextCursor,
        loading: null,
      }));
    } catch (error) {
      if (!isCurrent()) return;
      setState({ loading: null, listingError: describeFailure(error, t('load_dir_failed')) });
    }
  }

  async function read(file: PreviewFile, isCurrent: () => boolean): Promise<PreviewCacheEntry> {
    const isDrawn = isDrawnFromBytes(getPreviewFileType(file.name));
    const bytes = await readDesktopSessionFilePreview(
      scope,
      file.path,
      isDrawn
        ? DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES
        : DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES,
      isCurrent,
    );
    if (isDrawn) return { ...NOTHING_READ, data: bytesToBase64(bytes) };
    try {
      return { ...NOTHING_READ, content: new TextDecoder('utf-8', { fatal: true }).decode(bytes) };
    } catch {
      return { ...NOTHING_READ, error: t('preview_not_supported'), isFinal: true };
    }
  }

  async function open(file: PreviewFile): Promise<void> {
    copy.reset();
    const isCurrent = reads.begin();
    const { preview } = getState();
    // A file that is read again stays visible, so that the scroll position is kept.
    const isShownAgain = preview?.file.path === file.path && !preview.loading && !preview.error;
    setState({
      preview: isShownAgain ? { ...preview, file } : { ...NOTHING_READ, file, loading: true },
    });
    const entry = await read(file, isCurrent).catch((error) =>
      failedRead(error, t('desktop_file_preview_failed')),
    );
    if (!isCurrent()) return;
    // `failedRead` returns nothing if the path is a folder.
    if (entry) setState({ preview: { ...entry, file, loading: false } });
    else await list(file.path);
  }

  return {
    ...readable(store),
    copy,

    start: () => list(workDir),
    stop(): void {
      listings.cancel();
      reads.cancel();
      copy.stop();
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

    /** Reads the open file or folder again, because it may have changed. */
    reload(): Promise<void> {
      const { preview, path } = getState();
      return preview ? open(preview.file) : list(path);
    },

    /** Repeats the request that has failed. */
    async retry(): Promise<void> {
      const { preview, listingError, requestedPath } = getState();
      if (preview?.error) await (preview.isFinal || open(preview.file));
      else if (listingError && !preview) await list(requestedPath);
    },

    async download(): Promise<void> {
      const { preview } = getState();
      if (preview) await copy.download(preview.file);
    },
  };
}

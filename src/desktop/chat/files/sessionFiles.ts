import type { TFunction } from 'i18next';
import { createStore } from 'zustand/vanilla';
import { entriesOfPages } from '@/files/entriesOfPages';
import { getPreviewFileType, isDrawnFromBytes } from '@/files/fileTypes';
import { createLinkOpener } from '@/files/preview/linkOpener';
import { NOTHING_READ, type PreviewCacheEntry } from '@/files/preview/previewEntry';
import type { FilePreviewRequest, PreviewFile } from '@/files/preview/previewRequest';
import { createShownFile } from '@/files/preview/shownFile';
import { describeFailure } from '@/i18n/describeFailure';
import { currentOnly } from '@/model/async/currentOnly';
import { readable } from '@/model/screen/screenModel';
import { bytesToBase64 } from '@/model/text/base64';
import { findPressedFile } from '@/sync/previews/machineFiles';
import {
  DESKTOP_SESSION_FILE_IMAGE_PREVIEW_MAX_BYTES,
  DESKTOP_SESSION_FILE_TEXT_PREVIEW_MAX_BYTES,
  type DesktopSessionFileEntry,
  type DesktopSessionFileScope,
  LISTING_PAGE,
  listDesktopSessionFiles,
  readDesktopSessionFilePreview,
} from './desktopSessionFiles';
import { createSavedCopy } from './savedCopy';

export interface SessionFilesState {
  /** The folder to which `entries` belong. */
  path: string;
  /** The folder that was requested last. */
  requestedPath: string;
  /** The working directory, as the machine resolved it. The person can't go to a folder above it. */
  floor: string;
  entries: readonly DesktopSessionFileEntry[];
  nextCursor: number | null;
  /**
   * What is loading: a folder, one more page of the same folder, or the same folder again. Only the first replaces the
   * list by a spinner.
   */
  loading: 'folder' | 'more' | 'again' | null;
  listingError: string;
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
  }));
  const { getState, setState } = store;
  const copy = createSavedCopy(scope, t);
  const listings = currentOnly();
  const preview = createShownFile({
    t,
    failure: 'desktop_file_preview_failed',
    read,
    openFolder: (path) => list(path),
  });

  function closePreview(): void {
    copy.reset();
    preview.close();
  }

  function open(file: PreviewFile): Promise<void> {
    copy.reset();
    return preview.open(file);
  }

  async function list(
    path: string,
    cursor = 0,
    loading: SessionFilesState['loading'] = cursor === 0 ? 'folder' : 'more',
  ): Promise<void> {
    if (cursor === 0) closePreview();
    const isCurrent = listings.begin();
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

  return {
    ...readable(store),
    copy,
    /** The open file. It covers the folder. */
    preview,

    start: () => list(workDir),
    stop(): void {
      listings.cancel();
      preview.close();
      copy.stop();
    },

    list,
    open,
    openLink: createLinkOpener({
      openFile: () => preview.getState().file,
      findFile: (paths) => findPressedFile(scope.machineId, paths),
      open,
    }),
    closePreview,

    showMore(): void {
      const { path, nextCursor, loading } = getState();
      if (nextCursor !== null && !loading) void list(path, nextCursor);
    },

    async applyRequest({ path, name, kind, line, endLine }: FilePreviewRequest): Promise<void> {
      if (path) await (kind === 'folder' ? list(path) : open({ path, name, line, endLine }));
    },

    /**
     * Reads the open file or folder again, because it may have changed. If several pages of a folder are shown, they
     * stay, because the first page alone would be shorter than the person has scrolled.
     */
    async update(): Promise<void> {
      const { path, entries, loading } = getState();
      if (preview.getState().file) await preview.update();
      else if (!loading && entries.length <= LISTING_PAGE) await list(path, 0, 'again');
    },

    /** Repeats the request that has failed. */
    async retry(): Promise<void> {
      const { listingError, requestedPath } = getState();
      if (preview.getState().file) await preview.retry();
      else if (listingError) await list(requestedPath);
    },

    async download(): Promise<void> {
      const { file } = preview.getState();
      if (file) await copy.download(file);
    },
  };
}

import { createStore } from 'zustand/vanilla';
import { isImageFile } from '@/files/fileTypes';
import { askThrough } from '@/files/transfer/machineSend';
import { readRemoteImagePreviewBase64 } from '@/files/transfer/readRemoteFile';
import { describeFailure } from '@/i18n/describeFailure';
import { errorMessage } from '@/model/failure/errorMessage';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { MachineRefusal } from '@/model/machine/machineAnswer';
import * as read from '@/model/read/fields';
import { readable } from '@/model/screen/screenModel';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';
import type { PanelPorts } from './panelPorts';

export interface PreviewFile {
  path: string;
  name: string;
  /** The lines to show in code, counted from 1. */
  line?: number;
  endLine?: number;
}

export interface PreviewCacheEntry {
  content: string | null;
  /** Base64, or a data address. */
  data: string | null;
  error: string;
  /** Reading the file again would end the same way. */
  isFinal?: boolean;
}

export interface FilePreviewState extends PreviewCacheEntry {
  /** None while the panel shows its list. */
  file: PreviewFile | null;
  loading: boolean;
}

const NOTHING: PreviewCacheEntry = { content: null, data: null, error: '', isFinal: false };
const CLOSED = { ...NOTHING, file: null, loading: false };

/**
 * The file that is open in the panel. A file is read once, successfully or not, unless forced. An
 * answer goes into the cache under its own path, and shows only while that file is the open one.
 */
export function createFilePreviewController(
  { send, t, setNotice }: PanelPorts,
  loadDir: (path?: string) => Promise<void>,
) {
  const store = createStore<FilePreviewState>()(() => CLOSED);
  const { getState, setState } = store;
  const cache = new Map<string, PreviewCacheEntry>();
  /** The newest read of each path that is under way. */
  const reading = new Map<string, Promise<PreviewCacheEntry | null>>();
  const isOpen = (path: string) => getState().file?.path === path;
  const close = () => setState(CLOSED);

  async function readFile({ path, name }: PreviewFile): Promise<PreviewCacheEntry> {
    if (isImageFile(name)) {
      return { ...NOTHING, data: await readRemoteImagePreviewBase64(send, path) };
    }
    const answer = await askThrough(send, 'fs.read', { path, rootPath: path, encoding: 'auto' });
    const [content = null, data = null] = [answer.content, answer.data].map(read.text);
    return { content, data, error: '' };
  }

  /** None for a path that turns out to be a folder. */
  function failed(error: unknown): PreviewCacheEntry | null {
    if (isDirectoryReadError(errorMessage(error))) return null;
    const size = error instanceof MachineRefusal && read.count(error.payload.size);
    const failure = size ? new PreviewTooLargeError(size) : error;
    return {
      ...NOTHING,
      error: describeFailure(failure, t('project_file_preview_error')),
      isFinal: failure instanceof PreviewTooLargeError,
    };
  }

  function forget(path: string): void {
    cache.delete(path);
    reading.delete(path);
  }

  function keep(path: string, entry: PreviewCacheEntry): void {
    reading.delete(path);
    cache.set(path, entry);
    if (isOpen(path)) setState({ ...entry, loading: false });
  }

  function openDirectoryList(path: string): Promise<void> {
    close();
    return loadDir(path);
  }

  async function loadFilePreview(file: PreviewFile, { force = false } = {}): Promise<void> {
    const { path } = file;
    if (force) forget(path);
    else if (isOpen(path)) return setState({ file });
    const cached = cache.get(path);
    setState({ ...CLOSED, ...cached, file, loading: !cached });
    if (cached || reading.has(path)) return;

    const answer = readFile(file).catch(failed);
    reading.set(path, answer);
    const entry = await answer;
    if (reading.get(path) !== answer) return;
    if (entry) return keep(path, entry);
    forget(path);
    if (isOpen(path)) await openDirectoryList(path);
  }

  return {
    ...readable(store),
    loadFilePreview,
    openDirectoryList,
    close,
    forget,
    /** The machine holds this text now. */
    showText: (path: string, content: string) => keep(path, { ...NOTHING, content }),

    /** What failed is worth another try. */
    async retry(): Promise<void> {
      for (const [path, { error, isFinal }] of cache) if (error && !isFinal) cache.delete(path);
      const { file, error, isFinal } = getState();
      if (file && error && !isFinal) await loadFilePreview(file, { force: true });
    },

    async refresh(): Promise<void> {
      const { file, loading } = getState();
      if (!file || loading) return;
      setNotice(null);
      await loadFilePreview(file, { force: true });
    },
  };
}

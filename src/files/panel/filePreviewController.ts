import { createStore } from 'zustand/vanilla';
import { isImageFile } from '@/files/fileTypes';
import { failedRead, NOTHING_READ, type PreviewCacheEntry } from '@/files/preview/previewEntry';
import type { PreviewFile } from '@/files/preview/previewRequest';
import { askThrough } from '@/files/transfer/machineSend';
import { readRemoteImagePreviewBase64 } from '@/files/transfer/readRemoteFile';
import * as read from '@/model/read/fields';
import { readable } from '@/model/screen/screenModel';
import type { PanelPorts } from './panelPorts';

interface FilePreviewState extends PreviewCacheEntry {
  /** None while the panel shows its list. */
  file: PreviewFile | null;
  loading: boolean;
}

const CLOSED = { ...NOTHING_READ, file: null, loading: false };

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
      return { ...NOTHING_READ, data: await readRemoteImagePreviewBase64(send, path) };
    }
    const answer = await askThrough(send, 'fs.read', { path, rootPath: path, encoding: 'auto' });
    const [content = null, data = null] = [answer.content, answer.data].map(read.text);
    return { content, data, error: '' };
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

    const answer = readFile(file).catch((error) =>
      failedRead(error, t('project_file_preview_error')),
    );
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
    showText: (path: string, content: string) => keep(path, { ...NOTHING_READ, content }),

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

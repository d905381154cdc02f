import { createStore } from 'zustand/vanilla';
import { isImageFile } from '@/files/fileTypes';
import { failedRead, NOTHING_READ, type PreviewCacheEntry } from '@/files/preview/previewEntry';
import type { PreviewFile } from '@/files/preview/previewRequest';
import { sendRequest } from '@/files/transfer/fileRequests';
import { readRemoteImagePreviewBase64 } from '@/files/transfer/readRemoteFile';
import * as read from '@/model/read/fields';
import { readable } from '@/model/screen/screenModel';
import type { PanelPorts } from './panelPorts';

interface FilePreviewState extends PreviewCacheEntry {
  /** Null while the panel shows its list. */
  file: PreviewFile | null;
  loading: boolean;
}

const CLOSED = { ...NOTHING_READ, file: null, loading: false };

/**
 * Reads and shows the file that is open in the panel. The result, also a failure, is cached by path. With
 * `force`, the file is read again. A result that arrives late is shown only if its file is still open.
 */
export function createFilePreviewController(
  { send, t, setNotice }: PanelPorts,
  loadDir: (path?: string) => Promise<void>,
) {
  const store = createStore<FilePreviewState>()(() => CLOSED);
  const { getState, setState } = store;
  const cache = new Map<string, PreviewCacheEntry>();
  /** The latest running read of each path. */
  const reading = new Map<string, Promise<PreviewCacheEntry | null>>();
  const isOpen = (path: string) => getState().file?.path === path;
  const close = () => setState(CLOSED);

  async function readFile({ path, name }: PreviewFile): Promise<PreviewCacheEntry> {
    if (isImageFile(name)) {
      return { ...NOTHING_READ, data: await readRemoteImagePreviewBase64(send, path) };
    }
    const answer = await sendRequest(send, 'fs.read', { path, rootPath: path, encoding: 'auto' });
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
    // The same file may be opened at another line.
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
    // Without an entry, the path is a folder.
    forget(path);
    if (isOpen(path)) await openDirectoryList(path);
  }

  return {
    ...readable(store),
    loadFilePreview,
    openDirectoryList,
    close,
    forget,
    /** Shows a text that has just been saved on the machine. */
    showText: (path: string, content: string) => keep(path, { ...NOTHING_READ, content }),

    /** Reads a file again if reading it has failed. */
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

import { isImageFile } from '@/files/fileTypes';
import { NOTHING_READ, type PreviewCacheEntry } from '@/files/preview/previewEntry';
import type { PreviewFile } from '@/files/preview/previewRequest';
import { createShownFile } from '@/files/preview/shownFile';
import { sendRequest } from '@/files/transfer/fileRequests';
import { readRemoteImagePreviewBase64 } from '@/files/transfer/readRemoteFile';
import * as read from '@/model/read/fields';
import type { PanelPorts } from './panelPorts';

/**
 * The file that is open in the panel. A file that is opened again shows its earlier contents at once, until it
 * has been read again.
 */
export function createFilePreviewController(
  { send, t, setNotice }: PanelPorts,
  loadDir: (path?: string) => Promise<void>,
) {
  const cache = new Map<string, PreviewCacheEntry>();

  async function readFile({ path, name }: PreviewFile): Promise<PreviewCacheEntry> {
    if (isImageFile(name)) {
      return { ...NOTHING_READ, data: await readRemoteImagePreviewBase64(send, path) };
    }
    const answer = await sendRequest(send, 'fs.read', { path, rootPath: path, encoding: 'auto' });
    const [content = null, data = null] = [answer.content, answer.data].map(read.text);
    return { ...NOTHING_READ, content, data };
  }

  const shown = createShownFile({
    t,
    failure: 'project_file_preview_error',
    openFolder: loadDir,
    async read(file, isWanted) {
      const entry = await readFile(file);
      if (isWanted()) cache.set(file.path, entry);
      return entry;
    },
  });

  return {
    ...shown,
    loadFilePreview: (file: PreviewFile) => shown.open(file, cache.get(file.path)),

    openDirectoryList(path: string): Promise<void> {
      shown.close();
      return loadDir(path);
    },

    forget: (path: string) => cache.delete(path),

    /** Shows a text that has just been saved on the machine. */
    showText(path: string, content: string): void {
      const entry = { ...NOTHING_READ, content };
      cache.set(path, entry);
      if (shown.getState().file?.path === path) shown.replace(entry);
    },

    /** Called when the person presses "refresh". */
    async refresh(): Promise<void> {
      setNotice(null);
      await shown.refresh();
    },
  };
}

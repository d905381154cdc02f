import { createStore } from 'zustand/vanilla';
import { guessMimeType } from '@/files/fileTypes';
import type { OnProgress } from '@/files/transfer/fileRequests';
import { chunkedUpload, type FileUploadSource, uploadFolder } from '@/files/transfer/upload';
import { describeFailed } from '@/i18n/describeFailure';
import { readable } from '@/model/screen/screenModel';
import type { PanelPorts } from './panelPorts';

interface FileUploadsState {
  uploadPct: number | null;
  uploadLabel: string | null;
}

export interface DroppedFolder {
  name: string;
  /** The files, with paths relative to the folder. Reading stops when `isWanted` returns false. */
  readFiles(isWanted?: () => boolean): Promise<readonly FileUploadSource[]>;
}

interface UploadPorts extends PanelPorts {
  /** The folder that is shown, or empty if none is known. */
  folder(): string;
  reloadFolder(): Promise<void>;
  isTaken(folder: string, name: string): Promise<boolean>;
}

/** Uploads dropped files into the shown folder. While an upload is running, further ones are ignored. */
export function createFileUploads(ports: UploadPorts) {
  const { t, setNotice, folder, reloadFolder, isTaken } = ports;
  const store = createStore<FileUploadsState>()(() => ({ uploadPct: null, uploadLabel: null }));
  const { getState, setState } = store;

  const showUploadFailure = (error: unknown, what = t('upload_failed')) =>
    setNotice({ type: 'error', message: describeFailed(what, error) });

  async function uploadEach<Item extends { name: string }>(
    items: readonly Item[],
    uploadLabel: string | null,
    upload: (item: Item, target: string, onProgress: OnProgress) => Promise<unknown>,
  ): Promise<void> {
    if (getState().uploadPct !== null) return;
    setState({ uploadPct: 0, uploadLabel });
    const target = folder() || '~';
    const taken: string[] = [];
    let uploading: string | undefined;
    try {
      for (const [done, item] of items.entries()) {
        uploading = item.name;
        if (await isTaken(target, item.name)) {
          taken.push(item.name);
          continue;
        }
        await upload(item, target, (percent) =>
          setState({ uploadPct: Math.round((done * 100 + percent) / items.length) }),
        );
      }
      const name = taken.join(', ');
      if (name) showUploadFailure(new Error(t('file_name_taken', { name })));
    } catch (error) {
      showUploadFailure(error, uploading && t('upload_of_file_failed', { name: uploading }));
    }
    await reloadFolder();
    setState({ uploadPct: null, uploadLabel: null });
  }

  return {
    ...readable(store),
    showUploadFailure,

    uploadDroppedFiles: (files: readonly FileUploadSource[]) =>
      uploadEach(files, null, (file, target, onProgress) =>
        chunkedUpload(ports, file, target, true, onProgress),
      ),

    uploadDroppedFolders: (folders: readonly DroppedFolder[]) =>
      uploadEach(
        folders,
        t('uploading_folder'),
        async ({ name, readFiles }, target, onProgress) => {
          const sources = (await readFiles()).map((file) => inFolder(name, file));
          return uploadFolder(ports, sources, target, true, onProgress, target);
        },
      ),
  };
}

/**
 * Puts the folder's name in front of the file's path. The fields are copied one by one, because `...file`
 * would leave out the inherited fields of a browser's `File`.
 */
const inFolder = (folderName: string, file: FileUploadSource): FileUploadSource => ({
  name: file.name,
  size: file.size,
  lastModified: file.lastModified,
  readChunk: file.readChunk?.bind(file),
  slice: file.slice?.bind(file),
  type: guessMimeType(file.name),
  relativePath: `${folderName}/${file.relativePath || file.name}`,
});

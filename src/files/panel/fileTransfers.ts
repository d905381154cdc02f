import { createStore } from 'zustand/vanilla';
import { getPreviewFileType, guessMimeType } from '@/files/fileTypes';
import { isUnsupportedArchiveZipError, zipSaveName } from '@/files/transfer/archiveRemoteDirectory';
import {
  downloadRemoteFile,
  downloadRemoteFolder,
  type SaveFile,
} from '@/files/transfer/downloadRemoteFile';
import type { OnProgress } from '@/files/transfer/machineSend';
import { SAVE_NOTICES } from '@/files/transfer/saveNotices';
import type { DocumentSaveResult } from '@/files/transfer/saveToDevice';
import { chunkedUpload, type FileUploadSource, uploadFolder } from '@/files/transfer/upload';
import { isWebDownloadCanceled } from '@/files/transfer/webDownload';
import { describeFailed, describeFailure } from '@/i18n/describeFailure';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import {
  askMarkdownFormat,
  exportPdfWithSetup,
  type NamedFile,
  type PdfPorts,
} from './markdownPdf';

interface FileTransfersState {
  /** The entry that was chosen, also while its PDF or zip is being made. */
  downloadingPath: string | null;
  downloadPct: number;
  /** None while no upload runs. */
  uploadPct: number | null;
  uploadLabel: string | null;
}

export interface DroppedFolder {
  name: string;
  /** Their relative paths start inside the folder. Stops looking once they are not wanted. */
  readFiles(isWanted?: () => boolean): Promise<readonly FileUploadSource[]>;
}

interface TransferPorts extends PdfPorts {
  save: SaveFile<DocumentSaveResult>;
  /** The folder that is shown; empty while none is known. */
  folder(): string;
  reloadFolder(): Promise<void>;
  isTaken(folder: string, name: string): Promise<boolean>;
}

/** The panel's downloads and uploads: one of each at a time, and a second is ignored. */
export function createFileTransfers(ports: TransferPorts) {
  const { send, t, setNotice, save, folder, reloadFolder, isTaken } = ports;
  const store = createStore<FileTransfersState>()(() => ({
    downloadingPath: null,
    downloadPct: 0,
    uploadPct: null,
    uploadLabel: null,
  }));
  const { getState, setState } = store;
  const download = { send, save, onProgress: (downloadPct: number) => setState({ downloadPct }) };
  let isDownloading = false;

  function tellSaved(name: string, place: DocumentSaveResult): void {
    const { key, tone } = SAVE_NOTICES[place];
    setNotice({ type: tone, message: t(key, { name }) });
  }

  function whyNotSaved(name: string, error: unknown, isFolder: boolean): string {
    const isTooOld = isFolder && isUnsupportedArchiveZipError(errorMessage(error));
    const reason = isTooOld ? t('folder_download_requires_update') : describeFailure(error);
    if (reason) return t('download_failed_with_reason', { name, reason });
    return isFolder ? t('folder_download_failed') : t('download_failed', { name });
  }

  async function alone(name: string, isFolder: boolean, run: () => Promise<void>) {
    if (isDownloading) return;
    isDownloading = true;
    try {
      await run();
    } catch (error) {
      setNotice(
        isWebDownloadCanceled(error)
          ? { type: 'info', message: t('download_canceled', { name }) }
          : { type: 'error', message: whyNotSaved(name, error, isFolder) },
      );
    }
    isDownloading = false;
    setState({ downloadingPath: null, downloadPct: 0 });
  }

  const downloadFile = (chosen: NamedFile, { marksAtOnce }: { marksAtOnce: boolean }) =>
    alone(chosen.name, false, async () => {
      setNotice(null);
      if (marksAtOnce) setState({ downloadingPath: chosen.path });
      const isMarkdown = getPreviewFileType(chosen.name) === 'markdown';
      const format = isMarkdown ? await askMarkdownFormat(ports, chosen.name) : 'source';
      if (!format) return;
      setState({ downloadingPath: chosen.path });
      let file = chosen;
      if (format === 'pdf') {
        file = await exportPdfWithSetup(ports, chosen, folder() || chosen.path);
        void reloadFolder();
      }
      tellSaved(file.name, await downloadRemoteFile(file, download));
    });

  const tellUploadFailure = (error: unknown) =>
    setNotice({ type: 'error', message: describeFailed(t('upload_failed'), error) });

  async function uploadEach<Item extends { name: string }>(
    items: readonly Item[],
    uploadLabel: string | null,
    upload: (item: Item, target: string, onProgress: OnProgress) => Promise<unknown>,
  ): Promise<void> {
    if (getState().uploadPct !== null) return;
    setState({ uploadPct: 0, uploadLabel });
    const target = folder() || '~';
    const taken: string[] = [];
    try {
      for (const [done, item] of items.entries()) {
        if (await isTaken(target, item.name)) {
          taken.push(item.name);
          continue;
        }
        await upload(item, target, (percent) =>
          setState({ uploadPct: Math.round((done * 100 + percent) / items.length) }),
        );
      }
      const name = taken.join(', ');
      if (name) throw new Error(t('file_name_taken', { name }));
    } catch (error) {
      tellUploadFailure(error);
    }
    await reloadFolder();
    setState({ uploadPct: null, uploadLabel: null });
  }

  return {
    ...readable(store),
    downloadFileFromList: (file: NamedFile) => downloadFile(file, { marksAtOnce: true }),
    downloadOpenFile: (file: NamedFile) => downloadFile(file, { marksAtOnce: false }),

    downloadDirectoryFromList: ({ path, name }: NamedFile) =>
      alone(name, true, async () => {
        setState({ downloadingPath: path });
        setNotice({ type: 'info', message: t('creating_zip', { name }) });
        tellSaved(zipSaveName(name), await downloadRemoteFolder({ path, name }, download));
      }),

    tellUploadFailure,

    uploadDroppedFiles: (files: readonly FileUploadSource[]) =>
      uploadEach(files, null, (file, target, onProgress) =>
        chunkedUpload(send, file, target, true, onProgress),
      ),

    uploadDroppedFolders: (folders: readonly DroppedFolder[]) =>
      uploadEach(
        folders,
        t('uploading_folder'),
        async ({ name, readFiles }, target, onProgress) => {
          const sources = (await readFiles()).map((file) => inFolder(name, file));
          return uploadFolder(send, sources, target, true, onProgress, target);
        },
      ),
  };
}

/** Member by member: those of a browser's `File` are not its own, and a spread would lose them. */
const inFolder = (folderName: string, file: FileUploadSource): FileUploadSource => ({
  name: file.name,
  size: file.size,
  lastModified: file.lastModified,
  readChunk: file.readChunk?.bind(file),
  slice: file.slice?.bind(file),
  type: guessMimeType(file.name),
  relativePath: `${folderName}/${file.relativePath || file.name}`,
});

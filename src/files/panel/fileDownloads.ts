import { createStore } from 'zustand/vanilla';
import { getPreviewFileType } from '@/files/fileTypes';
import { isUnsupportedArchiveZipError, zipSaveName } from '@/files/transfer/archiveRemoteDirectory';
import {
  downloadRemoteFile,
  downloadRemoteFolder,
  type SaveFile,
} from '@/files/transfer/downloadRemoteFile';
import { SAVE_NOTICES } from '@/files/transfer/saveNotices';
import type { DocumentSaveResult } from '@/files/transfer/saveToDevice';
import { isWebDownloadCanceled } from '@/files/transfer/webDownload';
import { describeFailure } from '@/i18n/describeFailure';
import { errorMessage } from '@/model/failure/errorMessage';
import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import { readable } from '@/model/screen/screenModel';
import {
  askMarkdownFormat,
  exportPdfWithSetup,
  type NamedFile,
  type PdfPorts,
} from './markdownPdf';

interface FileDownloadsState {
  /** The path of the chosen file or folder, also while the machine is creating its PDF or zip. */
  downloadingPath: string | null;
  downloadPct: number;
}

interface DownloadPorts extends PdfPorts {
  save: SaveFile<DocumentSaveResult>;
  /** Whether markdown can be exported as a PDF, which the machine creates beside the file. */
  mayExport: boolean;
  /** The folder that is shown, or empty if none is known. */
  folder(): string;
  reloadFolder(): Promise<void>;
}

/** The panel's downloads. While a download is running, further ones are ignored. */
export function createFileDownloads(ports: DownloadPorts) {
  const { send, t, setNotice, save, mayExport, folder, reloadFolder } = ports;
  const store = createStore<FileDownloadsState>()(() => ({
    downloadingPath: null,
    downloadPct: 0,
  }));
  const { setState } = store;
  const download = { send, save, onProgress: (downloadPct: number) => setState({ downloadPct }) };
  let isDownloading = false;

  function showSaved(name: string, place: DocumentSaveResult): void {
    const { key, tone } = SAVE_NOTICES[place];
    setNotice({ type: tone, message: t(key, { name }) });
  }

  function whyNotSaved(name: string, error: unknown, isFolder: boolean): string {
    const isTooOld = isFolder && isUnsupportedArchiveZipError(errorMessage(error));
    const reason = isTooOld ? t('folder_download_requires_update') : describeFailure(error);
    if (reason) return t('download_failed_with_reason', { name, reason });
    return isFolder ? t('folder_download_failed') : t('download_failed', { name });
  }

  function showFailure(name: string, error: unknown, isFolder: boolean): void {
    setNotice(
      isWebDownloadCanceled(error)
        ? { type: 'info', message: t('download_canceled', { name }) }
        : { type: 'error', message: whyNotSaved(name, error, isFolder) },
    );
  }

  async function oneAtATime(run: () => Promise<void>): Promise<void> {
    if (isDownloading) return;
    isDownloading = true;
    await run();
    isDownloading = false;
    setState({ downloadingPath: null, downloadPct: 0 });
  }

  async function saveFolder({ path, name }: NamedFile): Promise<void> {
    setState({ downloadingPath: path });
    setNotice({ type: 'info', message: t('creating_zip', { name }) });
    try {
      showSaved(zipSaveName(name), await downloadRemoteFolder({ path, name }, download));
    } catch (error) {
      showFailure(name, error, true);
    }
  }

  async function saveFile(chosen: NamedFile): Promise<void> {
    const hasFormats = mayExport && getPreviewFileType(chosen.name) === 'markdown';
    const format = hasFormats ? await askMarkdownFormat(ports, chosen.name) : 'source';
    if (!format) return;
    setState({ downloadingPath: chosen.path });
    let file = chosen;
    if (format === 'pdf') {
      file = await exportPdfWithSetup(ports, chosen, folder() || chosen.path);
      void reloadFolder();
    }
    showSaved(file.name, await downloadRemoteFile(file, download));
  }

  /** Machines list a link to a folder as a file. If `chosen` is such a link, calls `whenFolder`. */
  const saveFileOrLinkedFolder = (
    whenFolder: (link: NamedFile) => Promise<void>,
    chosen: NamedFile,
  ) =>
    saveFile(chosen).catch((error) =>
      isDirectoryReadError(errorMessage(error))
        ? whenFolder(chosen)
        : showFailure(chosen.name, error, false),
    );

  return {
    ...readable(store),

    /** `whenFolder` is called for a link to a folder. By default, the folder is saved as a zip. */
    downloadFileFromList: (file: NamedFile, whenFolder = saveFolder) =>
      oneAtATime(async () => {
        setNotice(null);
        setState({ downloadingPath: file.path });
        await saveFileOrLinkedFolder(whenFolder, file);
      }),

    downloadOpenFile: (file: NamedFile) =>
      oneAtATime(async () => {
        setNotice(null);
        await saveFileOrLinkedFolder(saveFolder, file);
      }),

    downloadDirectoryFromList: (folder: NamedFile) => oneAtATime(() => saveFolder(folder)),
  };
}

import { createStore } from 'zustand/vanilla';
import { guessMimeType } from '@/files/fileTypes';
import type { OnProgress } from '@/files/transfer/fileRequests';
import { type FailedFile, namesByReason } from '@/files/transfer/namesByReason';
import { chunkedUpload, type FileUploadSource, uploadFolder } from '@/files/transfer/upload';
import { describeFailed } from '@/i18n/describeFailure';
import { isWithoutAnswer } from '@/model/failure/noAnswer';
import { wasNotSent } from '@/model/machine/machineAnswer';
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

interface Upload {
  name: string;
  /** Shown while this is uploaded. */
  label: string | null;
  run(target: string, onProgress: OnProgress): Promise<unknown>;
}

/** Uploads dropped files and folders one after the other, each into the folder that was shown when it was dropped. */
export function createFileUploads(ports: UploadPorts) {
  const { t, setNotice, folder, reloadFolder, isTaken } = ports;
  const store = createStore<FileUploadsState>()(() => ({ uploadPct: null, uploadLabel: null }));
  const { getState, setState } = store;
  let uploads: (Upload & { target: string })[] = [];

  const whyMissing = (error: unknown) => describeFailed(t('upload_failed'), error);

  async function add(dropped: readonly Upload[]): Promise<void> {
    const target = folder() || '~';
    uploads.push(...dropped.map((upload) => ({ ...upload, target })));
    // The running call also uploads what was just added.
    if (getState().uploadPct !== null) return;
    setNotice(null);
    setState({ uploadPct: 0 });
    const missing: FailedFile[] = [];
    let noMachine: unknown;
    for (const [done, { name, label, target, run }] of uploads.entries()) {
      setState({ uploadLabel: label });
      try {
        // A machine that is out of reach for one file is not waited for again.
        if (noMachine) throw noMachine;
        if (await isTaken(target, name)) throw new Error('file already exists');
        await run(target, (percent) =>
          setState({ uploadPct: Math.round((done * 100 + percent) / uploads.length) }),
        );
      } catch (error) {
        if (wasNotSent(error) || isWithoutAnswer(error)) noMachine = error;
        missing.push({ name, reason: whyMissing(error) });
      }
    }
    uploads = [];
    if (missing.length > 0) {
      const paragraphs = namesByReason(missing).map((reasonAndNames) => reasonAndNames.join('\n'));
      setNotice({ type: 'error', message: paragraphs.join('\n\n') });
    }
    setState({ uploadPct: null, uploadLabel: null });
    await reloadFolder();
  }

  return {
    ...readable(store),

    showUploadFailure: (error: unknown) => setNotice({ type: 'error', message: whyMissing(error) }),

    uploadDroppedFiles: (files: readonly FileUploadSource[]) =>
      add(
        files.map((file) => ({
          name: file.name,
          label: null,
          run: (target, onProgress) => chunkedUpload(ports, file, target, true, onProgress),
        })),
      ),

    uploadDroppedFolders: (folders: readonly DroppedFolder[]) =>
      add(
        folders.map(({ name, readFiles }) => ({
          name,
          label: t('uploading_folder'),
          async run(target, onProgress) {
            const sources = (await readFiles()).map((file) => inFolder(name, file));
            await uploadFolder(ports, sources, target, true, onProgress, target);
          },
        })),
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

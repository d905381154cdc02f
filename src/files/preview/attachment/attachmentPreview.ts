import { createStore } from 'zustand/vanilla';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { currentOnly } from '@/model/async/currentOnly';
import { errorMessage } from '@/model/failure/errorMessage';
import type { FsEntry } from '@/model/machine/fsListing';
import { type Attachment, buildAttachmentMeta } from '@/model/message/attachment';
import { readable } from '@/model/screen/screenModel';
import { lastSegment } from '@/model/text/fileName';
import { getCachedFilePreview, loadAttachmentPreview } from '@/sync/previews/attachmentPreviews';
import {
  type AttachmentPreviewResult,
  failedPreview,
  previewOf,
} from '@/sync/previews/filePreview';
import { onMachineReturn } from '@/sync/relay/status/machineConnection';
import { downloadChatAttachment } from './downloadChatAttachment';

interface AttachmentPreviewState {
  /** The item of the route, or an entry that was opened in a folder. */
  item: Attachment;
  preview: AttachmentPreviewResult;
  loading: boolean;
  /** How much of the running download has arrived, in per cent. */
  progress: number | null;
}

interface DownloadOutcome {
  name: string;
  /** `too-large`: the device has no memory for the file, so another attempt would fail too. */
  result: NativeSaveResult | 'too-large' | 'failed';
}

const FOLDER = { mimeType: 'inode/directory', kind: 'folder' } as const;

/** The item that the header names and a download saves. Reading it may have shown that it is a folder. */
export function shownItem({ item, preview }: AttachmentPreviewState): Attachment {
  const path = preview.directory?.path;
  return path ? buildAttachmentMeta({ path, name: lastSegment(path), ...FOLDER }) : item;
}

/**
 * The model of a screen that shows a file or folder of a machine. `machineId` is undefined while it is
 * being looked up, and null if there is no machine.
 */
export function createAttachmentPreview(machineId: string | null | undefined, first: Attachment) {
  function cachedState(item: Attachment) {
    const cached = getCachedFilePreview(machineId, item);
    // A stored failure is ignored, because the file is read again now.
    if (cached && !cached.error) return { item, preview: cached, loading: false };
    return { item, preview: previewOf({ data: item.previewData ?? null }), loading: true };
  }

  const store = createStore<AttachmentPreviewState>(() => ({
    ...cachedState(first),
    progress: null,
  }));
  const loads = currentOnly();
  /** How often the machine has come back while the preview was open. */
  let returns = 0;
  let stopListening: (() => void) | undefined;

  async function show(item: Attachment): Promise<void> {
    const isCurrent = loads.begin();
    const askedAfter = returns;
    store.setState(cachedState(item));
    const preview = await loadAttachmentPreview(machineId, item, {
      refresh: true,
      isWanted: isCurrent,
      rootPath: item.path,
    }).catch(() => failedPreview('preview_unavailable'));
    if (!isCurrent()) return;
    // The machine has come back during the failed read, so another read may succeed.
    if (preview.error && askedAfter !== returns) return show(item);
    store.setState({ preview, loading: false });
  }

  return {
    ...readable(store),

    start() {
      if (machineId === undefined) return;
      void show(store.getState().item);
      if (machineId === null) return;
      // A preview doesn't wait for an offline machine. If it has failed, it loads again when the
      // machine is back.
      stopListening = onMachineReturn(machineId, () => {
        const { item, preview } = store.getState();
        returns += 1;
        if (preview.error) void show(item);
      });
    },

    stop() {
      loads.cancel();
      stopListening?.();
    },

    openEntry: ({ path, name, isDir }: FsEntry) =>
      show(buildAttachmentMeta({ path, name, ...(isDir && FOLDER) })),

    async download(): Promise<DownloadOutcome | undefined> {
      if (store.getState().progress !== null) return undefined;
      const attachment = shownItem(store.getState());
      store.setState({ progress: 0 });
      const result = await downloadChatAttachment({
        machineId,
        attachment,
        rootPath: attachment.path,
        onProgress: (progress) => store.setState({ progress }),
      }).catch((error) =>
        errorMessage(error).startsWith('file_too_large') ? 'too-large' : 'failed',
      );
      store.setState({ progress: null });
      return { name: attachment.name, result };
    },
  };
}

import type { Attachment } from '@/model/message/attachment';
import { loadAttachmentPreview } from '@/sync/previews/attachmentPreviews';
import { downloadChatAttachment } from './downloadChatAttachment';

type MachineId = string | null | undefined;

export async function loadGalleryImage(
  machineId: MachineId,
  image: Attachment,
  signal?: AbortSignal,
): Promise<string> {
  const isWanted = () => !signal?.aborted;
  const { data, error } = await loadAttachmentPreview(machineId, image, {
    refresh: true,
    isWanted,
  });
  if (error || !data) throw new Error(error || 'No image');
  return data;
}

/** Throws if the photo library refuses the app, because the gallery shows messages only for errors. */
export async function downloadGalleryImage(machineId: MachineId, image: Attachment): Promise<void> {
  const result = await downloadChatAttachment({ machineId, attachment: image });
  if (result === 'permission-denied') throw new Error('No access to the photo library');
}

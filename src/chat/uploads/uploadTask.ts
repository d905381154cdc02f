import { getPreviewFileType } from '@/files/fileTypes';
import { addressOfData } from '@/files/preview/dataUrl';
import type { Attachment } from '@/model/message/attachment';

/** One attachment of the composer. Its `path` is a guess until the machine has sent the real one. */
export interface ChatUploadTask extends Attachment {
  id: string;
  /** At most 0.99 until the machine has the whole file, then 1. */
  progress: number;
  /** Missing if the task comes from a stored draft. */
  transferId?: string;
  aborted?: boolean;
}

/** A file to upload. Its bytes come from `readBytes`, `base64Data` or `uri`. */
export interface ChatUploadSource {
  name: string;
  mimeType: string;
  /** Bytes; 0 when unknown. */
  size: number;
  readBytes?(): Promise<Uint8Array<ArrayBuffer>>;
  /** The bytes in base64, bare or as a data URL. */
  base64Data?: string;
  uri?: string;
  /** The place of a file inside the folder that is uploaded. */
  relativePath?: string;
}

export const isUnfinished = ({ progress }: ChatUploadTask): boolean => progress < 1;

/** Whether the upload has failed for good, so that the person has to remove the file. */
export const isStuck = (task: ChatUploadTask): boolean => isUnfinished(task) && !!task.aborted;

export const isVideoTask = ({ name, mimeType }: ChatUploadTask): boolean =>
  /^video\//i.test(mimeType) || getPreviewFileType(name) === 'video';

export function thumbnailOf({ kind, mimeType, previewData }: ChatUploadTask): string | undefined {
  return kind === 'image' && previewData ? addressOfData(previewData, mimeType) : undefined;
}

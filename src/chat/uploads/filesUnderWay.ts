import type { Attachment } from '@/model/message/attachment';

interface FilesOfMessage {
  attachments: Attachment[];
  cancel(): void;
}

/** The files that are still uploading for messages that were sent from the composer, by message id. */
export const filesUnderWay = new Map<string, FilesOfMessage>();

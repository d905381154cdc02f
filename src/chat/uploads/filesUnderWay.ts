import type { Attachment } from '@/model/message/attachment';

interface FilesOfMessage {
  attachments: Attachment[];
  cancel(): void;
}

/** The files that are still uploading for a message that has left the composer, by the message's id. */
export const filesUnderWay = new Map<string, FilesOfMessage>();

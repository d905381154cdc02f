import type { Attachment } from '@/model/message/attachment';

interface FilesOfMessage {
  attachments: Attachment[];
  cancel(): void;
}

/** By message id: files that still go up, for a message that has left the composer without them. */
export const filesUnderWay = new Map<string, FilesOfMessage>();

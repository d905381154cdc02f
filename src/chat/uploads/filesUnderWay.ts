import type { Attachment } from '@/model/message/attachment';

interface FilesOfMessage {
  attachments: Attachment[];
  cancel(): void;
}

/** The files that still go up for a message that has left the composer without them, by its id. */
export const filesUnderWay = new Map<string, FilesOfMessage>();

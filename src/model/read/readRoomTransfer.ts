import * as read from '@/model/read/fields';
import type { RoomAttachmentDownload, RoomAttachmentUploadTicket } from '@/model/room/room';
import { isRecord } from '@/model/value/isRecord';

const neededText = read.needed(read.text);

/** If one header is unreadable, all are dropped: the upload address is signed for exactly these headers. */
const headers: read.Reader<Record<string, string>> = (value) =>
  isRecord(value) && Object.values(value).every((header) => typeof header === 'string')
    ? (value as Record<string, string>)
    : undefined;

export const readUploadTicket = read.record<RoomAttachmentUploadTicket>({
  attachment: read.needed(
    read.record<RoomAttachmentUploadTicket['attachment']>({
      id: read.id,
      roomId: read.id,
      byteSize: neededText,
      sha256: neededText,
      mimeType: neededText,
    }),
  ),
  upload: read.needed(
    read.record<RoomAttachmentUploadTicket['upload']>({
      url: neededText,
      method: neededText,
      headers: read.needed(headers),
    }),
  ),
});

export const readAttachmentDownload = read.record<RoomAttachmentDownload>({
  downloadUrl: neededText,
});

import { UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import { saveByMediaType } from '@/files/transfer/saveByMediaType';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { readAttachmentDownload } from '@/model/read/readRoomTransfer';
import type { RoomMessageAttachment } from '@/model/room/room';
import { withDeadline } from '@/service/http/requestDeadline';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { STORAGE_REQUEST, transferLimitMs, usableStorageAddress } from './storageAddress';

export type DownloadableAttachment = Pick<
  RoomMessageAttachment,
  'attachmentId' | 'name' | 'mimeType' | 'byteSize'
>;

/** The address is short-lived, so every preview, playback and save asks for a new one. */
export async function getRoomAttachmentDownloadUrl(
  roomId: string,
  attachmentId: string,
): Promise<string> {
  const answer = await roomAccountClient.getAttachmentDownload(roomId, attachmentId);
  const download = readAttachmentDownload(answer);
  const address = download && usableStorageAddress(download.downloadUrl, download.expiresAt);
  if (!address) throw new Error('invalid_room_attachment_download');
  return address;
}

export type LoadRoomAttachmentPreview = (
  roomId: string,
  attachmentId: string,
  signal?: AbortSignal,
) => Promise<string>;

/** A phone draws a picture from its address, and so has nothing to call off or release. */
export const loadRoomAttachmentPreview: LoadRoomAttachmentPreview = (roomId, attachmentId) =>
  getRoomAttachmentDownloadUrl(roomId, attachmentId);

/** Saves nothing unless the whole file has come. */
export async function downloadRoomAttachment(
  roomId: string,
  { attachmentId, name, mimeType, byteSize }: DownloadableAttachment,
): Promise<NativeSaveResult> {
  const address = await getRoomAttachmentDownloadUrl(roomId, attachmentId);
  // An iPhone never tells that a connection has broken in the middle of a file.
  const bytes = await withDeadline(transferLimitMs(Number(byteSize)), null, async (signal) => {
    const response = await fetch(address, { ...STORAGE_REQUEST, signal });
    if (!response.ok) throw new Error('room_attachment_download_failed');
    return new Uint8Array(await response.arrayBuffer());
  });
  if (bytes.length !== Number(byteSize)) throw new Error('room_attachment_download_size_changed');
  return saveByMediaType(name, bytes, mimeType || UNKNOWN_MIME_TYPE);
}

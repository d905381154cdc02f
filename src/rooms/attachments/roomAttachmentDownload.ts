import { UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import { saveByMediaType } from '@/files/transfer/saveByMediaType';
import type { NativeSaveResult } from '@/files/transfer/saveToDevice';
import { readAttachmentDownload } from '@/model/read/readRoomTransfer';
import type { RoomMessageAttachment } from '@/model/room/room';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { fetchStoredFile } from './fetchStoredFile';
import { usableStorageAddress } from './storageAddress';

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
  const bytes = await fetchStoredFile(address, byteSize);
  return saveByMediaType(name, bytes, mimeType || UNKNOWN_MIME_TYPE);
}

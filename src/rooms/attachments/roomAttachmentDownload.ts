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

/**
 * Asks for a download address. Addresses soon expire, so each preview, playback or save needs a new
 * one.
 */
export async function getRoomAttachmentDownloadUrl(
  roomId: string,
  attachmentId: string,
): Promise<string> {
  const answer = await roomAccountClient.getAttachmentDownload(roomId, attachmentId);
  const download = readAttachmentDownload(answer);
  const address = download && usableStorageAddress(download.downloadUrl);
  if (!address) throw new Error('invalid_room_attachment_download');
  return address;
}

export type LoadRoomAttachmentPreview = (
  roomId: string,
  attachmentId: string,
  signal?: AbortSignal,
) => Promise<string>;

/** Resolves to the address from which a phone draws the picture. Nothing is downloaded here. */
export const loadRoomAttachmentPreview: LoadRoomAttachmentPreview = (roomId, attachmentId) =>
  getRoomAttachmentDownloadUrl(roomId, attachmentId);

/** Downloads a file and saves it. Rejects without saving if the download is incomplete. */
export async function downloadRoomAttachment(
  roomId: string,
  { attachmentId, name, mimeType, byteSize }: DownloadableAttachment,
): Promise<NativeSaveResult> {
  const address = await getRoomAttachmentDownloadUrl(roomId, attachmentId);
  const bytes = await fetchStoredFile(address, byteSize);
  return saveByMediaType(name, bytes, mimeType || UNKNOWN_MIME_TYPE);
}

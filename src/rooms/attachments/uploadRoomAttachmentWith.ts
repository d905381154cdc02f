import { UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import { bareMimeType, uploadMediaKind } from '@/model/message/mediaTypes';
import { readUploadTicket } from '@/model/read/readRoomTransfer';
import type { RoomAttachmentUploadRequest } from '@/model/room/room';
import { echoes } from '@/model/value/echoes';
import { isRecord } from '@/model/value/isRecord';
import { sha256Hex } from '@/platform/crypto';
import { withDeadline } from '@/service/http/requestDeadline';
import {
  type RoomAttachmentSource,
  readRoomAttachmentBytes,
  roomAttachmentBody,
  roomAttachmentSize,
} from './roomAttachmentSource';
import { STORAGE_REQUEST, transferLimitMs, usableStorageAddress } from './storageAddress';

export const ROOM_ATTACHMENT_MAX_BYTES = 100 * 1024 * 1024;

/** What the service does before and after the bytes go to the storage. The answers are read here. */
export interface RoomUploadSteps {
  initialize(request: RoomAttachmentUploadRequest): Promise<unknown>;
  complete(attachmentId: string): Promise<unknown>;
}

/** Gives the id under which a message can carry the file. The signal calls off the bytes' journey. */
export async function uploadRoomAttachmentWith(
  roomId: string,
  source: RoomAttachmentSource,
  steps: RoomUploadSteps,
  signal?: AbortSignal,
): Promise<string> {
  const bytes = await readWithinLimit(source);
  const { name } = source;
  const mimeType = bareMimeType(source.mimeType) || UNKNOWN_MIME_TYPE;
  const request: RoomAttachmentUploadRequest = {
    clientUploadId: `room-upload-${Date.now()}-${Math.random().toString(36).slice(2, 12)}`,
    name,
    mediaKind: uploadMediaKind({ name, mimeType }),
    mimeType,
    byteSize: bytes.length,
    sha256: await runUploadStage('digest', () => sha256Hex(bytes)),
  };

  const ticket = await runUploadStage('init', () => steps.initialize(request));
  const { attachmentId, address, headers } = validateUpload(ticket, roomId, request);
  const body = roomAttachmentBody(source, bytes);
  const response = await runUploadStage('put', () =>
    withDeadline(transferLimitMs(bytes.length), signal, (deadline) =>
      fetch(address, { ...STORAGE_REQUEST, method: 'PUT', headers, body, signal: deadline }),
    ),
  );
  if (!response.ok) throw new Error('room_attachment_upload_failed');

  const answer = await runUploadStage('complete', () => steps.complete(attachmentId));
  if (!isRecord(answer) || !echoes(answer.attachment, { attachmentId, status: 'ready' })) {
    throw new Error('invalid_room_attachment_complete');
  }
  return attachmentId;
}

/** The size is asked first: a long video, read whole, would end the app. */
async function readWithinLimit(source: RoomAttachmentSource) {
  const expected = await runUploadStage('read', () => roomAttachmentSize(source));
  if (expected > ROOM_ATTACHMENT_MAX_BYTES) throw new Error('invalid_attachment_size');
  const bytes = await runUploadStage('read', () => readRoomAttachmentBytes(source));
  if (bytes.length === 0 || bytes.length > ROOM_ATTACHMENT_MAX_BYTES) {
    throw new Error('invalid_attachment_size');
  }
  if (source.size > 0 && source.size !== bytes.length) throw new Error('attachment_size_changed');
  return bytes;
}

/** The ticket must be for this very file in this very room. */
function validateUpload(answer: unknown, roomId: string, request: RoomAttachmentUploadRequest) {
  const { byteSize, sha256, mimeType } = request;
  const ticket = readUploadTicket(answer);
  const address = ticket && usableStorageAddress(ticket.upload.url, ticket.upload.expiresAt);
  if (
    !ticket ||
    !address ||
    ticket.upload.method !== 'PUT' ||
    !echoes(ticket.attachment, { roomId, byteSize: String(byteSize), sha256, mimeType }) ||
    !echoes(ticket.upload.headers, { 'content-type': mimeType, 'x-oss-meta-sha256': sha256 })
  ) {
    throw new Error('invalid_room_attachment_upload');
  }
  return { attachmentId: ticket.attachment.id, address, headers: ticket.upload.headers };
}

async function runUploadStage<Result>(
  stage: 'read' | 'digest' | 'init' | 'put' | 'complete',
  step: () => Promise<Result>,
): Promise<Result> {
  try {
    return await step();
  } catch (error) {
    // The failure's name is enough: its text may hold the signed address.
    const errorName = error instanceof Error ? error.name : typeof error;
    console.warn(`[rooms] attachment upload failed at ${stage}`, { errorName });
    throw error;
  }
}

import { UNKNOWN_MIME_TYPE } from '@/files/fileTypes';
import { untilAnswered } from '@/model/async/untilAnswered';
import { isDenied, isRefusal } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { orNoAnswer } from '@/model/failure/noAnswer';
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

/** Thrown if the file itself can't be sent to the room. Another try would fail too. */
export class UnsuitableFileError extends Error {}

/** The requests to the service before and after the file is sent to the storage. */
export interface RoomUploadSteps {
  initialize(request: RoomAttachmentUploadRequest): Promise<unknown>;
  complete(attachmentId: string): Promise<unknown>;
}

/**
 * Uploads a file: asks the service for an upload ticket, sends the bytes to the storage, and
 * confirms the upload. Resolves to the id with which a message can attach the file. Without a
 * connection, the file waits for its ticket. The signal cancels the upload.
 */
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

  const ticket = await runUploadStage('init', () =>
    untilAnswered(
      () => steps.initialize(request),
      () => !signal?.aborted,
    ),
  ).catch((error) => {
    // If only the sign-in has expired, the file can be sent after the next one.
    const isFinal = isDenied(error) && !isRefusal(error, 'AUTH_REQUIRED');
    throw isFinal ? asUnsuitable(error) : error;
  });
  const { attachmentId, address, headers } = validateUpload(ticket, roomId, request);
  const body = roomAttachmentBody(source, bytes);
  const response = await runUploadStage('put', () =>
    withDeadline(transferLimitMs(bytes.length), signal, (deadline) =>
      orNoAnswer(
        fetch(address, { ...STORAGE_REQUEST, method: 'PUT', headers, body, signal: deadline }),
      ),
    ),
  );
  if (!response.ok) throw new Error('room_attachment_upload_failed');

  const answer = await runUploadStage('complete', () => steps.complete(attachmentId));
  if (!isRecord(answer) || !echoes(answer.attachment, { attachmentId, status: 'ready' })) {
    throw new Error('invalid_room_attachment_complete');
  }
  return attachmentId;
}

/** Checks the size before reading: a long video in memory would crash the app. */
async function readWithinLimit(source: RoomAttachmentSource) {
  const read = <Result>(step: () => Promise<Result>) =>
    runUploadStage('read', step).catch((error) => {
      throw asUnsuitable(error);
    });
  const expected = await read(() => roomAttachmentSize(source));
  if (expected > ROOM_ATTACHMENT_MAX_BYTES) throw tooLarge();
  const bytes = await read(() => readRoomAttachmentBytes(source));
  if (bytes.length === 0) throw new UnsuitableFileError('empty_file');
  if (bytes.length > ROOM_ATTACHMENT_MAX_BYTES) throw tooLarge();
  if (source.size > 0 && source.size !== bytes.length) {
    throw new UnsuitableFileError('attachment_size_changed');
  }
  return bytes;
}

const asUnsuitable = (error: unknown) =>
  new UnsuitableFileError(errorMessage(error), { cause: error });

const tooLarge = () => new UnsuitableFileError(`file_too_large:${ROOM_ATTACHMENT_MAX_BYTES}`);

/** Checks that the ticket is for exactly this file in this room. */
function validateUpload(answer: unknown, roomId: string, request: RoomAttachmentUploadRequest) {
  const { byteSize, sha256, mimeType } = request;
  const ticket = readUploadTicket(answer);
  const address = ticket && usableStorageAddress(ticket.upload.url);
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
    // Log only the error's name: its text may contain the signed address.
    const errorName = error instanceof Error ? error.name : typeof error;
    console.warn(`[rooms] attachment upload failed at ${stage}`, { errorName });
    throw error;
  }
}

import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { withoutHiddenLetters } from '@/model/text/withoutHiddenLetters';
import { roomReadOnlyReason } from '@/rooms/roomPermissions';
import {
  canRetryUpload,
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  type RoomComposerContents,
} from './roomComposerContents';
import type { RoomWritingState } from './roomWriting';

type Field = Pick<RoomWritingState, 'text' | 'attachments' | 'returned'>;

/**
 * The failed files without which nothing can be sent, because the person may not have noticed that they are missing: the
 * upload failed after "send", or when the app was closed. Other failed files are left out of the message.
 */
function missingFiles({ attachments, returned }: Field) {
  const sent = returned.flatMap((message) => message.attachments.map(({ id }) => id));
  return attachments.filter(
    ({ id, status, isUnsuitable, wasInterrupted }) =>
      status === 'failed' && !isUnsuitable && (wasInterrupted || sent.includes(id)),
  );
}

/** The files that "send" uploads again. */
export const filesToRetry = (field: Field) => missingFiles(field).filter(canRetryUpload);

/**
 * Why nothing can be sent; null if something can. A running upload is no reason, because the message waits for the file.
 */
export function roomSendBlockReason(
  field: Field,
  offline: boolean,
): 'offline' | 'interrupted' | 'empty' | null {
  if (offline) return 'offline';
  const missing = missingFiles(field);
  if (!missing.every(canRetryUpload)) return 'interrupted';
  const hasFile = missing.length > 0 || field.attachments.some(({ status }) => status !== 'failed');
  return withoutHiddenLetters(field.text).trim() || hasFile ? null : 'empty';
}

/** Why no file can be added; null if one can. */
export function roomFileBlockReason(
  { attachments }: Pick<RoomComposerContents, 'attachments'>,
  offline: boolean,
): 'offline' | 'full' | null {
  if (offline) return 'offline';
  return attachments.length < ROOM_MESSAGE_MAX_ATTACHMENTS ? null : 'full';
}

/** The texts that say why a message has returned to the field. */
export const SEND_NOTICES = {
  failed: 'spaces_send_failed',
  unconfirmed: 'failure_unconfirmed',
  recalled: 'failure_unconfirmed',
  sentBefore: 'spaces_sent_before',
  interrupted: 'composer_interrupted',
} as const;

/** The text shown instead of the composer. Null: the person may write. */
export function roomReadOnlyKey(
  room: Pick<Room, 'status' | 'membershipStatus'>,
  membership: RoomMembership | null,
) {
  const reason = roomReadOnlyReason(room);
  if (reason) return `spaces_${reason}_readonly` as const;
  return membership === 'none' ? 'spaces_public_readonly' : null;
}

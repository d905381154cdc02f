import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { roomReadOnlyReason } from '@/rooms/roomPermissions';
import {
  canRetryUpload,
  ROOM_MESSAGE_MAX_ATTACHMENTS,
  type RoomComposerContents,
} from './roomComposerContents';

/** The contents of the field, with the messages that have returned to it. */
interface Field extends Pick<RoomComposerContents, 'attachments'> {
  returned?: readonly RoomComposerContents[];
}

/**
 * The files that "send" uploads again. Their message has returned to the field because the upload has failed, and must
 * not leave without them.
 */
export const filesToRetry = ({ attachments, returned = [] }: Field) =>
  attachments.filter(
    (file) =>
      canRetryUpload(file) &&
      returned.some((message) => message.attachments.some(({ id }) => id === file.id)),
  );

/**
 * Why nothing can be sent; null if something can. A running upload is no reason, because the message waits for the file.
 * A file that has failed before "send" is left out of the message. But a file whose upload was interrupted has to be
 * removed or retried first, because the person may not have noticed that it is missing.
 */
export function roomSendBlockReason(
  { text, ...field }: Pick<RoomComposerContents, 'text'> & Field,
  offline: boolean,
): 'offline' | 'interrupted' | 'empty' | null {
  if (offline) return 'offline';
  const retried = filesToRetry(field);
  const leftOut = field.attachments.filter(
    (file) => file.status === 'failed' && !retried.includes(file),
  );
  if (leftOut.some(({ wasInterrupted }) => wasInterrupted)) return 'interrupted';
  return text.trim() || leftOut.length < field.attachments.length ? null : 'empty';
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
  sentBefore: 'spaces_sent_before',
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

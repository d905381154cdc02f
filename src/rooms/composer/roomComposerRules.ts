import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { roomReadOnlyReason } from '@/rooms/roomPermissions';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, type RoomComposerContents } from './roomComposerContents';

/**
 * Why nothing can be sent; null if something can. A running upload is no reason, because the
 * message waits for the file. A failed file is left out of the message. But a file whose upload was interrupted has
 * to be removed or retried first, because the person may not have noticed that it is missing.
 */
export function roomSendBlockReason(
  { text, attachments }: RoomComposerContents,
  offline: boolean,
): 'offline' | 'interrupted' | 'empty' | null {
  if (offline) return 'offline';
  if (attachments.some(({ status, wasInterrupted }) => status === 'failed' && wasInterrupted)) {
    return 'interrupted';
  }
  return text.trim() || attachments.some(({ status }) => status !== 'failed') ? null : 'empty';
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

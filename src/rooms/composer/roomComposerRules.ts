import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { roomReadOnlyReason } from '@/rooms/roomStanding';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, type RoomComposerContents } from './roomComposerContents';

/** Null when a message can be entered. One with a file that still goes up waits for it later. */
export function roomSendBlockReason(
  { text, attachments }: RoomComposerContents,
  offline: boolean,
): 'offline' | 'empty' | null {
  if (offline) return 'offline';
  return text.trim() || attachments.some(({ status }) => status !== 'failed') ? null : 'empty';
}

/** Null when another file can join the message. */
export function roomFileBlockReason(
  { attachments }: Pick<RoomComposerContents, 'attachments'>,
  offline: boolean,
): 'offline' | 'full' | null {
  if (offline) return 'offline';
  return attachments.length < ROOM_MESSAGE_MAX_ATTACHMENTS ? null : 'full';
}

/** Why what was entered stands in the field again. */
export const SEND_NOTICES = {
  failed: 'spaces_send_failed',
  sentBefore: 'spaces_sent_before',
} as const;

/** The line that stands in place of the composer. Null: nothing forbids the person to write. */
export function roomReadOnlyKey(
  room: Pick<Room, 'status' | 'membershipStatus'>,
  membership: RoomMembership | null,
) {
  const reason = roomReadOnlyReason(room);
  if (reason) return `spaces_${reason}_readonly` as const;
  return membership === 'none' ? 'spaces_public_readonly' : null;
}

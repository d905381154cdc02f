import type { Room } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, type RoomComposerContents } from './roomComposerContents';

/** Null when a message can be entered. One with a file that still goes up waits for it later. */
export function roomSendBlockReason(
  { text, attachments }: RoomComposerContents,
  offline: boolean,
): 'offline' | 'empty' | null {
  if (offline) return 'offline';
  return text.trim() || attachments.some(({ status }) => status !== 'failed') ? null : 'empty';
}

export const canAddRoomAttachments = (
  { attachments }: Pick<RoomComposerContents, 'attachments'>,
  offline: boolean,
): boolean => !offline && attachments.length < ROOM_MESSAGE_MAX_ATTACHMENTS;

/** Why what was entered stands in the field again. */
export const SEND_NOTICES = {
  failed: 'spaces_send_failed',
  sentBefore: 'spaces_sent_before',
} as const;

/** The line that stands in place of the composer; null for somebody of whom nothing forbids to write. */
export function roomReadOnlyKey(
  { status }: Pick<Room, 'status'>,
  membership: RoomMembership | null,
) {
  if (membership === 'removed') return 'spaces_removed_readonly';
  if (membership === 'left') return 'spaces_left_readonly';
  if (status !== 'active') return 'spaces_archived_readonly';
  return membership === 'none' ? 'spaces_public_readonly' : null;
}

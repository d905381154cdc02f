import type { Room } from '@/model/room/room';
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

/** The line that stands in place of the composer; null for somebody who may write. */
export function roomReadOnlyKey(
  { status, membershipStatus }: Pick<Room, 'status' | 'membershipStatus'>,
  membershipId: string | null | undefined,
) {
  if (membershipStatus === 'removed') return 'spaces_removed_readonly';
  if (membershipStatus === 'left') return 'spaces_left_readonly';
  if (status !== 'active') return 'spaces_archived_readonly';
  return membershipId ? null : 'spaces_public_readonly';
}

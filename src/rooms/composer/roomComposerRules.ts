import type { Room } from '@/model/room/room';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, type RoomComposerContents } from './roomComposerContents';

type Composing = RoomComposerContents & { sending: boolean };

/** Null when a message can go. A file that failed to upload holds nothing up. */
export function roomSendBlockReason({ text, attachments, sending }: Composing, offline: boolean) {
  if (offline) return 'offline';
  if (sending) return 'sending';
  if (attachments.some(({ status }) => status === 'uploading')) return 'uploading';
  return text.trim() || attachments.some(({ status }) => status === 'ready') ? null : 'empty';
}

export const canAddRoomAttachments = ({ attachments, sending }: Composing, offline: boolean) =>
  !offline && !sending && attachments.length < ROOM_MESSAGE_MAX_ATTACHMENTS;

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

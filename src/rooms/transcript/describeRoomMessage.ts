import type { RoomMember, RoomMessage } from '@/model/room/room';
import {
  getRoomMemberParticipation,
  isOwnRoomAuthor,
  isRoomAgentIdentityDimmed,
  isRoomImageOnlyMessage,
  roomMessageAvatars,
} from '@/rooms/roomMemberRules';

export type RoomMessageFacts = ReturnType<typeof describeRoomMessage>;

function sourceLabelKey({ author, source }: RoomMessage) {
  if (author.principalType === 'agent' || source === 'managed_agent') {
    return 'spaces_message_ai_generated';
  }
  return source === 'cli' ? 'spaces_message_ai_sent' : null;
}

/** What the row of somebody's message shows. `member` is its author, while still in the room. */
export function describeRoomMessage(
  message: RoomMessage,
  member: RoomMember | undefined,
  currentUserId: string | undefined,
) {
  const { author, deletedAt, text } = message;
  const agent = author.principalType === 'agent';
  // One's own agents speak from the other side, and can be addressed.
  const own = !agent && isOwnRoomAuthor(author, currentUserId);
  const participation = getRoomMemberParticipation(member);
  return {
    own,
    agent,
    name: member?.displayAlias ?? author.displayName,
    ...roomMessageAvatars(author.avatar, member, agent),
    ownerName: agent ? (author.ownerDisplayName ?? member?.ownerDisplayName) : undefined,
    participation,
    offline: agent && isRoomAgentIdentityDimmed(participation),
    sourceLabelKey: sourceLabelKey(message),
    deleted: !!deletedAt,
    text: deletedAt ? '' : text,
    attachments: deletedAt ? [] : message.attachments,
    imageOnly: isRoomImageOnlyMessage(message),
    canCopy: !deletedAt && !!text.trim(),
    canMention: !!member && !own,
  } as const;
}

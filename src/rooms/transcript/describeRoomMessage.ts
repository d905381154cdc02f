import type { TFunction } from 'i18next';
import type { RoomMember, RoomMessage } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { isRoomImageOnlyMessage } from '@/rooms/attachments/attachmentRules';
import {
  getRoomMemberParticipation,
  isOwnRoomAuthor,
  isRoomAgentIdentityDimmed,
  roomMessageAvatars,
} from '@/rooms/roomMemberRules';

export type RoomMessageFacts = ReturnType<typeof describeRoomMessage>;

function sourceLabelKey({ author, source }: RoomMessage) {
  if (author.principalType === 'agent' || source === 'managed_agent') {
    return 'spaces_message_ai_generated';
  }
  return source === 'cli' ? 'spaces_message_ai_sent' : null;
}

/** The user's own agents don't count as the user: their messages are on the other side. */
export const isOwnRoomMessage = ({ author }: RoomMessage, userId: string | undefined): boolean =>
  author.principalType !== 'agent' && isOwnRoomAuthor(author, userId);

/** The values that a message's row shows. `member` is the author, if they are still a member. */
export function describeRoomMessage(
  message: RoomMessage,
  member: RoomMember | undefined,
  currentUserId: string | undefined,
) {
  const { author, deletedAt, text } = message;
  const agent = author.principalType === 'agent';
  const own = isOwnRoomMessage(message, currentUserId);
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

/** The author's name for a screen reader. A notice of the service has no author. */
export function speakerOfRoomMessage(
  message: RoomMessage,
  member: RoomMember | undefined,
  currentUserId: string | undefined,
  t: TFunction,
): string | undefined {
  if (message.kind === 'system') return undefined;
  const { own, agent, name } = describeRoomMessage(message, member, currentUserId);
  return own ? t('spaces_me') : visibleName(agent ? `${name} · AI` : name);
}

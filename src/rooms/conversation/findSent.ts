import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { isOwnRoomAuthor } from '@/rooms/roomMemberRules';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';

/** The person's own message that a lost answer was about, if it is among these. */
export const findSent = (
  messages: readonly RoomMessage[],
  { text, attachmentIds, after }: RoomMessageTrace,
  accountId: string,
): RoomMessage | undefined =>
  messages.find(
    (message) =>
      isAfterRoomSequence(message.sequence, after) &&
      message.author.principalType === 'human' &&
      isOwnRoomAuthor(message.author, accountId) &&
      message.text === text &&
      message.attachments.length === attachmentIds.length &&
      message.attachments.every(({ attachmentId }) => attachmentIds.includes(attachmentId)),
  );

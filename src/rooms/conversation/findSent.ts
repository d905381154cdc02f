import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { isOwnRoomAuthor } from '@/rooms/roomMemberRules';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { ListNewer } from './roomTail';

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

/** Looks for that message page by page, up to the newest. */
export async function searchSent(
  listNewer: ListNewer,
  trace: RoomMessageTrace,
  accountId: string,
): Promise<RoomMessage | undefined> {
  for (let { after } = trace; ; ) {
    const { messages, hasMore } = await listNewer(after);
    const sent = findSent(messages, trace, accountId);
    const end = messages.at(-1)?.sequence ?? after;
    if (sent || !hasMore || !isAfterRoomSequence(end, after)) return sent;
    after = end;
  }
}

import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { toMs } from '@/model/text/time';
import { isOwnRoomAuthor } from '@/rooms/roomMemberRules';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { ListNewer } from './roomTail';

/** Whether the message has these very contents. */
export const isWording = (
  { text, attachments }: RoomMessage,
  sent: Pick<RoomMessageTrace, 'text' | 'attachmentIds'>,
): boolean =>
  text === sent.text &&
  attachments.length === sent.attachmentIds.length &&
  attachments.every(({ attachmentId }) => sent.attachmentIds.includes(attachmentId));

/** By so much the clocks of this device and of the service may differ. */
const CLOCKS_DIFFER_MS = 60_000;

/**
 * The person's own message that a lost answer was about, if it is among these. What another device
 * had sent in the same words before this one heard of it is older.
 */
export const findSent = (
  messages: readonly RoomMessage[],
  trace: RoomMessageTrace,
  accountId: string,
): RoomMessage | undefined =>
  messages.find(
    (message) =>
      isAfterRoomSequence(message.sequence, trace.after) &&
      toMs(message.createdAt) > trace.at - CLOCKS_DIFFER_MS &&
      message.author.principalType === 'human' &&
      isOwnRoomAuthor(message.author, accountId) &&
      isWording(message, trace),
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

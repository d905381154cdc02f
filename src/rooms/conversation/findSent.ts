import type { RoomMessage } from '@/model/room/room';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { toMs } from '@/model/text/time';
import { isOwnRoomAuthor } from '@/rooms/roomMemberRules';
import type { RoomMessageTrace } from '@/storage/documents/roomDrafts';
import type { ListNewer } from './roomTail';

/** Whether the message has exactly this text and these attachments. */
export const hasContentOf = (
  { text, attachments }: RoomMessage,
  sent: Pick<RoomMessageTrace, 'text' | 'attachmentIds'>,
): boolean =>
  text === sent.text &&
  attachments.length === sent.attachmentIds.length &&
  attachments.every(({ attachmentId }) => sent.attachmentIds.includes(attachmentId));

/** The time of the trace and the service's own time may differ by this much. */
const CLOCKS_DIFFER_MS = 60_000;

/**
 * Finds the message of a request whose answer was lost. A message with the same text that was sent
 * before the request, for example from another device, doesn't count.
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
      hasContentOf(message, trace),
  );

/** Like `findSent`, but loads the messages to search page by page, up to the newest. */
export async function searchSent(
  listNewer: ListNewer,
  trace: RoomMessageTrace,
  accountId: string,
): Promise<RoomMessage | undefined> {
  for (let { after } = trace; ; ) {
    const { messages, hasMore } = await listNewer(after);
    const sent = findSent(messages, trace, accountId);
    const end = messages.at(-1)?.sequence ?? after;
    // If a page brings nothing newer, asking again would never end.
    if (sent || !hasMore || !isAfterRoomSequence(end, after)) return sent;
    after = end;
  }
}

import type { RoomMessage, RoomMessagePage, RoomSequence } from '@/model/room/room';
import {
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';

/**
 * The messages that a conversation shows, on every surface.
 *
 *     older pages ◀── [ oldest ……… tail ] ──▶ catch-up      (after a gap: the person's own message)
 *
 * The tail is the newest sequence up to which no message is missing. It advances by a page, or by
 * the message with the next sequence. Any other new message starts a catch-up, which fetches the
 * missing messages. Only the person's own message is shown before that.
 */
export interface ShownMessages {
  /** Each once, in ascending sequence. */
  messages: RoomMessage[];
  hasOlder: boolean;
  /** Null until a page or the stored messages are loaded. */
  tail: RoomSequence | null;
}

/** Whether a message with this sequence continues the list without a gap. */
export const followsTail = (
  { tail }: Pick<ShownMessages, 'tail'>,
  sequence: RoomSequence,
): boolean => tail !== null && !isAfter(sequence, incrementRoomSequence(tail));

/** The list with one more message, which arrived as an event or was sent from here. */
export function withMessage(shown: ShownMessages, message: RoomMessage): ShownMessages {
  const { messages, tail } = shown;
  const { sequence } = message;
  const isOlder = messages[0] !== undefined && isAfter(messages[0].sequence, sequence);
  // An event can also report a change of a much older message. If it were added, it would show
  // right before the first message of the list, although others are missing in between.
  if (isOlder && tail !== null && !isAfter(sequence, tail)) return shown;
  return {
    ...shown,
    messages: mergeRoomMessages(messages, [message]),
    tail: followsTail(shown, sequence) ? maxRoomSequence(tail ?? '0', sequence) : tail,
  };
}

/** The list with the next page after its tail. */
export const withNextPage = (
  { messages, hasOlder, tail }: ShownMessages,
  page: readonly RoomMessage[],
): ShownMessages => ({
  messages: mergeRoomMessages(messages, page),
  hasOlder,
  tail: maxRoomSequence(tail ?? '0', page.at(-1)?.sequence ?? '0'),
});

/** The list with the next older page. Null if the list has changed and no longer begins at `before`. */
export const withOlderPage = (
  { messages, tail }: ShownMessages,
  before: RoomSequence,
  page: RoomMessagePage,
): ShownMessages | null =>
  messages[0]?.sequence === before
    ? { messages: mergeRoomMessages(messages, page.messages), hasOlder: page.hasMore, tail }
    : null;

export interface NewestPage extends Pick<RoomMessagePage, 'hasMore'> {
  messages: readonly RoomMessage[];
  /**
   * The room's last sequence when the page was loaded. This can be greater than the sequence of the
   * page's last message.
   */
  through: RoomSequence;
}

const startOf = ({ messages, through }: NewestPage): RoomSequence =>
  messages[0]?.sequence ?? incrementRoomSequence(through);

/** The page, completed by messages that arrived while it was loading. */
export const withArrivals = (
  { messages }: Pick<ShownMessages, 'messages'>,
  page: NewestPage,
): NewestPage => ({
  ...page,
  messages: mergeRoomMessages(
    messages.filter(({ sequence }) => !isAfter(startOf(page), sequence)),
    page.messages,
  ),
});

/**
 * The list with the newest page of the room. If messages are missing between the list and the page,
 * the page replaces the list. But if the person is reading older messages, the result is null, and
 * the list stays as it is until the missing messages are loaded.
 */
export function withNewestPage(
  { messages, hasOlder, tail }: ShownMessages,
  page: NewestPage,
  isReadingOlder: boolean,
): ShownMessages | null {
  const through = maxRoomSequence(tail ?? '0', page.through);
  const from = startOf(page);
  const older = messages.filter(({ sequence }) => isAfter(from, sequence));
  if (page.hasMore && older.length > 0) {
    const isContinued = followsTail({ tail }, from) || page.messages.length === 0;
    if (isContinued) return { messages: [...older, ...page.messages], hasOlder, tail: through };
    if (tail !== null && isReadingOlder) return null;
  }
  return { messages: [...page.messages], hasOlder: page.hasMore, tail: through };
}

/** Fetches a page of the oldest messages after a sequence. */
export type ListNewer = (after: RoomSequence) => Promise<RoomMessagePage>;

interface CatchUpPorts {
  getShown(): ShownMessages;
  isWanted(): boolean;
  /** Whether the person has scrolled up. Meanwhile, the list must not be replaced. */
  isReadingOlder(): boolean;
  listNewer: ListNewer;
  addNextPage(page: RoomMessagePage, after: RoomSequence): unknown;
  /**
   * Fetches the newest page, and shows it unless the person is reading older messages. Resolves to
   * whether more must be fetched.
   */
  fetchNewest(): Promise<boolean>;
}

/**
 * Fetches the messages after the tail. If more than one page is missing, the newest page is fetched
 * first, so that the person sees it at once. But if the person is reading older messages, the pages
 * are fetched in order.
 *
 * `isFar`: whether more than one page is known to be missing.
 */
export async function loadNewerPages(ports: CatchUpPorts, isFar: boolean): Promise<void> {
  let hasMore = true;
  // The newest page is fetched only once. Otherwise the loop would never end if an announced
  // message doesn't exist.
  let hasNewest = false;
  const maySkipAhead = () => !hasNewest && !ports.isReadingOlder();
  while (hasMore && ports.isWanted()) {
    const { tail } = ports.getShown();
    if (tail === null || (isFar && maySkipAhead())) {
      hasNewest = true;
      hasMore = await ports.fetchNewest();
      continue;
    }
    const page = await ports.listNewer(tail);
    hasMore = page.hasMore && isAfter(page.messages.at(-1)?.sequence ?? '0', tail);
    isFar = hasMore;
    // If still more is missing, this page is dropped, because the newest page will replace the
    // list.
    if (!isFar || !maySkipAhead()) await ports.addNextPage(page, tail);
  }
}

import type { RoomMessage, RoomMessagePage, RoomSequence } from '@/model/room/room';
import {
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';

/**
 * What a conversation shows of its room, on every surface.
 *
 *     older pages ◀── [ oldest ……… tail ] ──▶ catch-up      (beyond a gap: one's own message)
 *
 * Up to the tail nothing is missing. Only a page or the very next sequence moves it; anything else
 * that is heard of asks for a catch-up.
 */
export interface ShownMessages {
  /** Each once, in ascending sequence. */
  messages: RoomMessage[];
  hasOlder: boolean;
  /** Null until a page or a stored window says where it is. */
  tail: RoomSequence | null;
}

/** Whether no message can be missing between the tail and this one. */
export const followsTail = (
  { tail }: Pick<ShownMessages, 'tail'>,
  sequence: RoomSequence,
): boolean => tail !== null && !isAfter(sequence, incrementRoomSequence(tail));

/** The list with one message that was announced or sent. */
export function withMessage(shown: ShownMessages, message: RoomMessage): ShownMessages {
  const { messages, tail } = shown;
  const { sequence } = message;
  const isAboveList = messages[0] !== undefined && isAfter(messages[0].sequence, sequence);
  // A change to a message far up the history must not stand alone above the list.
  if (isAboveList && tail !== null && !isAfter(sequence, tail)) return shown;
  return {
    ...shown,
    messages: mergeRoomMessages(messages, [message]),
    tail: followsTail(shown, sequence) ? maxRoomSequence(tail ?? '0', sequence) : tail,
  };
}

/** The list with the page that follows its tail. */
export const withNextPage = (
  { messages, hasOlder, tail }: ShownMessages,
  page: readonly RoomMessage[],
): ShownMessages => ({
  messages: mergeRoomMessages(messages, page),
  hasOlder,
  tail: maxRoomSequence(tail ?? '0', page.at(-1)?.sequence ?? '0'),
});

/** Null for a list that was cut or replaced while the page below `before` was on its way. */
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
  /** The last sequence that the room had by then, also where it has no message to show. */
  through: RoomSequence;
}

const startOf = ({ messages, through }: NewestPage): RoomSequence =>
  messages[0]?.sequence ?? incrementRoomSequence(through);

/** The page with what has come while it was on its way. */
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
 * The list with the newest page of the room. Where that does not continue what is shown, it takes
 * its place, unless the reader has gone up in the list: then null, and the list stays until what
 * lies between has come.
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

/** Gives the oldest messages above a sequence. */
export type ListNewer = (after: RoomSequence) => Promise<RoomMessagePage>;

interface CatchUpPorts {
  getShown(): ShownMessages;
  isWanted(): boolean;
  /** The person has gone up in the list, which keeps what it shows. */
  isReadingOlder(): boolean;
  listNewer: ListNewer;
  takeNext(page: RoomMessagePage, after: RoomSequence): unknown;
  /** Fetches the newest page, and shows it if it may. Gives whether there is more to fetch. */
  fetchNewest(): Promise<boolean>;
}

/**
 * Fetches what lies beyond the tail. More than a page begins with the newest one, unless the person
 * reads older messages: then all comes in order. `isFar`: so much is known to be missing.
 */
export async function catchUp(ports: CatchUpPorts, isFar: boolean): Promise<void> {
  let hasMore = true;
  // Once, since what was announced may not be there.
  let hasNewest = false;
  const mayLeap = () => !hasNewest && !ports.isReadingOlder();
  while (hasMore && ports.isWanted()) {
    const { tail } = ports.getShown();
    if (tail === null || (isFar && mayLeap())) {
      hasNewest = true;
      hasMore = await ports.fetchNewest();
      continue;
    }
    const page = await ports.listNewer(tail);
    hasMore = page.hasMore && isAfter(page.messages.at(-1)?.sequence ?? '0', tail);
    isFar = hasMore;
    if (!isFar || !mayLeap()) await ports.takeNext(page, tail);
  }
}

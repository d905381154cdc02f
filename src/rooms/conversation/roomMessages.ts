import type { ReadList } from '@/model/read/answers';
import type { Room, RoomMessage, RoomSequence, RoomStretch } from '@/model/room/room';
import {
  ABOVE_ANY_ROOM,
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { isFarBehind } from '@/model/room/roomWindow';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import { fetchMissingMessages } from '@/sync/replica/rooms/roomHistory';
import type { RoomConversationState } from './roomConversationState';
import {
  catchUp,
  followsTail,
  startOf,
  withArrivals,
  withMessage,
  withNewestPage,
  withNextPage,
  withOlderPage,
} from './roomTail';
import type { ConversationStore, StoredOpening, storedConversation } from './storedConversation';
import { ROOM_PAGE_SIZE } from './surfaceRules';

export interface RoomMessagesPorts {
  accountId: string;
  roomId: string;
  client: Pick<typeof roomAccountClient, 'listMessages'>;
  store: ConversationStore;
  stored: ReturnType<typeof storedConversation>;
  getShown(): RoomConversationState;
  show(change: Partial<RoomConversationState>): void;
  isOpen(): boolean;
  isReadingOlder(): boolean;
  /** Settles once the room itself is stored: before that it takes no messages. */
  whenStored(): unknown;
  /** There is something to fetch. */
  onGap(): void;
  /** What was missing below the newest page is stored. */
  onWhole(): void;
}

const limit = ROOM_PAGE_SIZE;
const GAP_RETRY_MS = 5000;

/** The messages of an open room, as the phone shows and stores them. */
export function createRoomMessages(ports: RoomMessagesPorts) {
  const { accountId, roomId, client, stored, getShown, show, isOpen } = ports;
  /** The newest message that is known to lie beyond the tail and its successor. */
  let heardOf: RoomSequence | null = null;
  /** Since the catch-up under way began, so it may lie beyond the last answer. */
  let hasHeard = false;
  /** Below the newest page, messages may be missing that the person has not seen. */
  let hasGapBelow = false;
  /** The newest page, which the store may have refused to stand for. */
  let newestPage: RoomStretch | null = null;

  const gaps = replicaLoop({
    pass: closeGaps,
    onFailure: () => gaps.requestLater(GAP_RETRY_MS, undefined),
  });

  const floor = () => getShown().room?.historyFromSequence ?? '1';

  /** Of those that the person may see, the last one, as far as is known. */
  function lastSequence(room: Pick<Room, 'lastSequence'>): RoomSequence {
    const last = maxRoomSequence(room.lastSequence, heardOf ?? '0');
    const through = getShown().room?.historyThroughSequence;
    return through && isAfter(last, through) ? through : last;
  }

  function isFarFromNewest(): boolean {
    const { room, tail } = getShown();
    return !!room && tail !== null && isFarBehind(tail, lastSequence(room), limit);
  }

  /** The window does not pass a message that could not be read, so the replica asks for it again. */
  async function savePage(messages: ReadList<RoomMessage>, stretch: RoomStretch): Promise<void> {
    await ports.whenStored();
    await stored.save(messages, messages.dropped ? null : stretch);
  }

  /** For messages that are all there is between `after` and the last of them. */
  function saveNext(messages: ReadList<RoomMessage>, after: RoomSequence): Promise<void> {
    const from = maxRoomSequence(incrementRoomSequence(after), floor());
    const through = messages.at(-1)?.sequence ?? after;
    if (isAfter(from, through)) return stored.save(messages, null);
    const hasOlder = isAfter(from, floor());
    return savePage(messages, { windowStartSequence: from, windowEndSequence: through, hasOlder });
  }

  /** Gives whether there is more to fetch. */
  async function fetchNewest(): Promise<boolean> {
    const { room } = getShown();
    const known = room ? lastSequence(room) : '0';
    const before = maxRoomSequence(incrementRoomSequence(known), ABOVE_ANY_ROOM);
    const { messages, hasMore } = await client.listMessages(roomId, { before, limit });
    const page = { messages, hasMore, through: messages.at(-1)?.sequence ?? known };
    const stretch = {
      windowStartSequence: startOf(page),
      windowEndSequence: page.through,
      hasOlder: hasMore,
    };
    const shown = getShown();
    const list = withNewestPage(shown, withArrivals(shown, page), ports.isReadingOlder());
    if (list) {
      if (!followsTail(shown, stretch.windowStartSequence)) hasGapBelow = hasMore;
      newestPage = stretch;
      show(list);
    }
    await savePage(messages, stretch);
    return !list || (heardOf !== null && isAfter(heardOf, page.through));
  }

  /** Behind the list, which nothing of this moves. */
  async function closeGaps(): Promise<void> {
    if (!isOpen()) return;
    const held = newestPage && {
      ...newestPage,
      accountId,
      roomId,
      serverLastSequence: newestPage.windowEndSequence,
    };
    const history = { accountId, api: client, store: ports.store, isWanted: isOpen };
    await fetchMissingMessages(history, roomId, { onlyGaps: true, held });
    if (!isOpen()) return;
    hasGapBelow = false;
    ports.onWhole();
  }

  function hearOf(sequence: RoomSequence): void {
    heardOf = maxRoomSequence(heardOf ?? '0', sequence);
    hasHeard = true;
    ports.onGap();
  }

  function takeNext(message: RoomMessage): Promise<void> {
    const shown = getShown();
    const list = withMessage(shown, message);
    if (list === shown) return stored.save([message], null);
    show(list);
    return saveNext([message], decrementRoomSequence(message.sequence));
  }

  const isBehind = (room: Pick<Room, 'lastSequence'>): boolean =>
    isAfter(lastSequence(room), getShown().tail ?? '0');

  return {
    isFarFromNewest,
    isBehind,
    hasNewestPage: () => newestPage !== null,
    isMissingMessages: () => heardOf !== null || hasGapBelow,

    /** Unless the service was faster, and has told more. */
    showStored({ messages, hasOlder, tail, hasGap }: StoredOpening): void {
      if (newestPage) return;
      hasGapBelow = hasGap;
      show({ messages: mergeRoomMessages(getShown().messages, messages), hasOlder, tail });
    },

    async catchUp(): Promise<void> {
      hasHeard = false;
      await catchUp(
        {
          getShown,
          isWanted: isOpen,
          isReadingOlder: ports.isReadingOlder,
          listNewer: (after) => client.listMessages(roomId, { after, limit }),
          fetchNewest,
          takeNext({ messages }, after) {
            show(withNextPage(getShown(), messages));
            return saveNext(messages, after);
          },
        },
        isFarFromNewest(),
      );
      if (!hasHeard) heardOf = null;
    },

    closeGaps(): void {
      if (hasGapBelow) void gaps.request();
    },

    /** What is stored shows first. Then the service is asked for what the page still lacks. */
    async fetchOlder(start: RoomSequence): Promise<void> {
      let before = start;
      const prepend = (page: { messages: RoomMessage[]; hasMore: boolean }): boolean => {
        const list = withOlderPage(getShown(), before, page);
        if (list) show(list);
        before = getShown().messages[0]?.sequence ?? before;
        return list !== null;
      };
      const held = await stored.readOlder(before).catch(() => ({ messages: [], hasMore: true }));
      if (!prepend(held) || held.messages.length === limit || !getShown().hasOlder) return;
      const windowEndSequence = decrementRoomSequence(before);
      const page = await client.listMessages(roomId, { before, limit });
      const windowStartSequence = page.messages[0]?.sequence;
      if (!prepend(page) || !windowStartSequence) return;
      const hasOlder = page.hasMore;
      await savePage(page.messages, { windowStartSequence, windowEndSequence, hasOlder });
    },

    /** The list of rooms hears of what a lost event would have told. */
    takeListed(room: Pick<Room, 'lastSequence'>): void {
      if (!heardOf && getShown().tail !== null && isBehind(room)) hearOf(room.lastSequence);
    },

    takeLive(message: RoomMessage | undefined): void {
      const isNext = message?.roomId === roomId && followsTail(getShown(), message.sequence);
      if (isNext) void takeNext(message);
      else hearOf(message?.sequence ?? '0');
    },

    async takeOwn(message: RoomMessage): Promise<void> {
      if (followsTail(getShown(), message.sequence)) return takeNext(message);
      hearOf(message.sequence);
      show(withMessage(getShown(), message));
      await stored.save([message], null);
    },
  };
}

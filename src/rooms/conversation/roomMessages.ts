import type {
  Room,
  RoomMessage,
  RoomMessagePage,
  RoomSequence,
  RoomStretch,
} from '@/model/room/room';
import {
  aboveNewest,
  decrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
  mergeRoomMessages,
} from '@/model/room/roomSequence';
import { isFarBehind, type PageBound, stretchOf } from '@/model/room/roomWindow';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import { fetchMissingMessages } from '@/sync/replica/rooms/roomHistory';
import type { RoomConversationState } from './roomConversationState';
import {
  catchUp,
  followsTail,
  withArrivals,
  withMessage,
  withNewestPage,
  withNextPage,
  withOlderPage,
} from './roomTail';
import type { ConversationStore, StoredOpening, storedConversation } from './storedConversation';
import { ROOM_PAGE_SIZE } from './surfaceRules';

interface RoomMessagesPorts {
  accountId: string;
  roomId: string;
  client: Pick<typeof roomAccountClient, 'listMessages'>;
  store: ConversationStore;
  stored: ReturnType<typeof storedConversation>;
  getShown(): RoomConversationState;
  show(change: Partial<RoomConversationState>): void;
  isOpen(): boolean;
  isReadingOlder(): boolean;
  /** Resolves once the room itself is stored. Only then can its messages be stored. */
  whenStored(): unknown;
  /** Called when messages are missing and should be fetched. */
  onGap(): void;
  /** Called once the messages missing below the newest page are stored. */
  onWhole(): void;
}

const limit = ROOM_PAGE_SIZE;
const GAP_RETRY_MS = 5000;

/** The messages of an open room, as the phone shows and stores them. */
export function createRoomMessages(ports: RoomMessagesPorts) {
  const { accountId, roomId, client, stored, getShown, show, isOpen } = ports;
  /** The newest sequence that was announced but not fetched, because messages before it are missing. */
  let missingUpTo: RoomSequence | null = null;
  /** `missingUpTo` was set during the running catch-up, whose answers may not reach that far. */
  let wasMissingDuringCatchUp = false;
  /** Messages that the person has not seen may be missing below the newest page. */
  let hasGapBelow = false;
  /** The range of the newest page. Kept here too, since storing it may have failed. */
  let newestPage: RoomStretch | null = null;

  const gaps = replicaLoop({
    pass: closeGaps,
    onFailure: () => gaps.requestLater(GAP_RETRY_MS, undefined),
  });

  const floor = () => getShown().room?.historyFromSequence ?? '1';

  /** The last known message that the person may see. */
  function lastSequence(room: Pick<Room, 'lastSequence'>): RoomSequence {
    const last = maxRoomSequence(room.lastSequence, missingUpTo ?? '0');
    const through = getShown().room?.historyThroughSequence;
    return through && isAfter(last, through) ? through : last;
  }

  function isFarFromNewest(): boolean {
    const { room, tail } = getShown();
    return !!room && tail !== null && isFarBehind(tail, lastSequence(room), limit);
  }

  /**
   * Stores a page, and extends the window of stored messages by it. The window stays as it is if a
   * message of the page could not be parsed, so that the replica fetches it again, or if the page
   * is from deleted history.
   */
  async function savePage(page: RoomMessagePage, bound: PageBound): Promise<void> {
    const { messages } = page;
    const room = { lastSequence: getShown().tail ?? '0', historyFromSequence: floor() };
    const isDeleted = isAfter(room.historyFromSequence, messages.at(-1)?.sequence ?? '0');
    await ports.whenStored();
    const isWhole = !messages.dropped && !isDeleted;
    await stored.save(messages, isWhole ? stretchOf(page, bound, room) : null);
  }

  /** Resolves to true if more has to be fetched. */
  async function fetchNewest(): Promise<boolean> {
    const { room } = getShown();
    const known = room ? lastSequence(room) : '0';
    const before = aboveNewest(known);
    const answer = await client.listMessages(roomId, { before, limit });
    const stretch = stretchOf(answer, { before }, { lastSequence: known });
    const page = { ...answer, through: stretch.windowEndSequence };
    const shown = getShown();
    const list = withNewestPage(shown, withArrivals(shown, page), ports.isReadingOlder());
    if (list) {
      if (!followsTail(shown, stretch.windowStartSequence)) hasGapBelow = page.hasMore;
      newestPage = stretch;
      show(list);
    }
    await savePage(answer, { before });
    return !list || (missingUpTo !== null && isAfter(missingUpTo, page.through));
  }

  /** Only fills the store. The messages on the screen don't move. */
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

  function noteMissing(sequence: RoomSequence): void {
    missingUpTo = maxRoomSequence(missingUpTo ?? '0', sequence);
    wasMissingDuringCatchUp = true;
    ports.onGap();
  }

  function takeNext(message: RoomMessage): Promise<void> {
    const shown = getShown();
    const list = withMessage(shown, message);
    if (list === shown) return stored.save([message], null);
    show(list);
    const page = { messages: [message], hasMore: false };
    return savePage(page, { after: decrementRoomSequence(message.sequence) });
  }

  const isBehind = (room: Pick<Room, 'lastSequence'>): boolean =>
    isAfter(lastSequence(room), getShown().tail ?? '0');

  return {
    isFarFromNewest,
    isBehind,
    hasNewestPage: () => newestPage !== null,
    isMissingMessages: () => missingUpTo !== null || hasGapBelow,

    /** Does nothing if the service's newest page has arrived first. */
    showStored({ messages, hasOlder, tail, hasGap }: StoredOpening): void {
      if (newestPage) return;
      hasGapBelow = hasGap;
      show({ messages: mergeRoomMessages(getShown().messages, messages), hasOlder, tail });
    },

    async catchUp(): Promise<void> {
      wasMissingDuringCatchUp = false;
      await catchUp(
        {
          getShown,
          isWanted: isOpen,
          isReadingOlder: ports.isReadingOlder,
          listNewer: (after) => client.listMessages(roomId, { after, limit }),
          fetchNewest,
          takeNext(page, after) {
            show(withNextPage(getShown(), page.messages));
            return savePage(page, { after });
          },
        },
        isFarFromNewest(),
      );
      if (!wasMissingDuringCatchUp) missingUpTo = null;
    },

    closeGaps(): void {
      if (hasGapBelow) void gaps.request();
    },

    /** Shows stored messages first, then asks the service for the rest of the page. */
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
      const bound = { before };
      const page = await client.listMessages(roomId, { ...bound, limit });
      if (prepend(page)) await savePage(page, bound);
    },

    /** The entry in the list of rooms reveals messages whose event was lost. */
    takeListed(room: Pick<Room, 'lastSequence'>): void {
      if (!missingUpTo && getShown().tail !== null && isBehind(room))
        noteMissing(room.lastSequence);
    },

    takeLive(message: RoomMessage | undefined): void {
      const isNext = message?.roomId === roomId && followsTail(getShown(), message.sequence);
      if (isNext) void takeNext(message);
      else noteMissing(message?.sequence ?? '0');
    },

    async takeOwn(message: RoomMessage): Promise<void> {
      if (followsTail(getShown(), message.sequence)) return takeNext(message);
      noteMissing(message.sequence);
      show(withMessage(getShown(), message));
      await stored.save([message], null);
    },
  };
}

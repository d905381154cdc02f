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
  followsTail,
  loadNewerPages,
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
  /** Called when all messages between the older stored ones and the newest page are stored. */
  onGapsClosed(): void;
}

const limit = ROOM_PAGE_SIZE;
const GAP_RETRY_MS = 5000;

/** The messages of an open room, as the phone shows and stores them. */
export function createRoomMessages(ports: RoomMessagesPorts) {
  const { accountId, roomId, client, stored, getShown, show, isOpen } = ports;
  /**
   * Messages up to this sequence exist, but some of them are not fetched yet. Null if none is known
   * to be missing.
   */
  let missingUpTo: RoomSequence | null = null;
  /**
   * Whether `missingUpTo` was set while a catch-up was running. In that case it is kept when the
   * catch-up ends, which may not have fetched that message.
   */
  let wasMissingDuringCatchUp = false;
  /** Whether messages may be missing between the older stored ones and the newest page. */
  let mayHaveGap = false;
  /**
   * The part of the history that the newest page covers. Also kept here, because storing the page
   * may fail.
   */
  let newestPage: RoomStretch | null = null;

  const gaps = replicaLoop({
    pass: fetchMissing,
    onFailure: () => gaps.requestLater(GAP_RETRY_MS, undefined),
  });

  const floor = () => getShown().room?.historyFromSequence ?? '1';

  /** The sequence of the last known message that the person may see. */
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
   * Stores a page, and extends the window (the newest range of messages that is stored without a
   * gap). The window is not extended by a page from deleted history. Nor is it extended if a
   * message could not be parsed: the replica then fetches the page again.
   */
  async function savePage(page: RoomMessagePage, bound: PageBound): Promise<void> {
    const { messages } = page;
    const room = { lastSequence: getShown().tail ?? '0', historyFromSequence: floor() };
    const isDeleted = isAfter(room.historyFromSequence, messages.at(-1)?.sequence ?? '0');
    await ports.whenStored();
    const isWhole = !messages.dropped && !isDeleted;
    await stored.save(messages, isWhole ? stretchOf(page, bound, room) : null);
  }

  /**
   * Fetches the newest page and shows it if possible. Resolves to whether more has to be fetched.
   */
  async function fetchNewest(): Promise<boolean> {
    const { room } = getShown();
    const known = room ? lastSequence(room) : '0';
    const before = aboveNewest(known);
    const answer = await client.listMessages(roomId, { before, limit });
    const stretch = stretchOf(answer, { before }, { lastSequence: known });
    const page = { ...answer, through: stretch.windowEndSequence };
    const shown = getShown();
    const changed = withNewestPage(shown, withArrivals(shown, page), ports.isReadingOlder());
    if (changed) {
      if (!followsTail(shown, stretch.windowStartSequence)) mayHaveGap = page.hasMore;
      newestPage = stretch;
      show(changed);
    }
    await savePage(answer, { before });
    return !changed || (missingUpTo !== null && isAfter(missingUpTo, page.through));
  }

  /**
   * Fetches the messages missing before the newest page. They are only stored, so the messages on
   * the screen don't move.
   */
  async function fetchMissing(): Promise<void> {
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
    mayHaveGap = false;
    ports.onGapsClosed();
  }

  function noteMissing(sequence: RoomSequence): void {
    missingUpTo = maxRoomSequence(missingUpTo ?? '0', sequence);
    wasMissingDuringCatchUp = true;
    ports.onGap();
  }

  function addNext(message: RoomMessage): Promise<void> {
    const shown = getShown();
    const changed = withMessage(shown, message);
    if (changed === shown) return stored.save([message], null);
    show(changed);
    const page = { messages: [message], hasMore: false };
    return savePage(page, { after: decrementRoomSequence(message.sequence) });
  }

  const isBehind = (room: Pick<Room, 'lastSequence'>): boolean =>
    isAfter(lastSequence(room), getShown().tail ?? '0');

  return {
    isFarFromNewest,
    isBehind,
    hasNewestPage: () => newestPage !== null,
    isMissingMessages: () => missingUpTo !== null || mayHaveGap,

    /** Does nothing if the service's newest page has arrived first. */
    showStored({ messages, hasOlder, tail, hasGap }: StoredOpening): void {
      if (newestPage) return;
      mayHaveGap = hasGap;
      show({ messages: mergeRoomMessages(getShown().messages, messages), hasOlder, tail });
    },

    async catchUp(): Promise<void> {
      wasMissingDuringCatchUp = false;
      await loadNewerPages(
        {
          getShown,
          isWanted: isOpen,
          isReadingOlder: ports.isReadingOlder,
          listNewer: (after) => client.listMessages(roomId, { after, limit }),
          fetchNewest,
          addNextPage(page, after) {
            show(withNextPage(getShown(), page.messages));
            return savePage(page, { after });
          },
        },
        isFarFromNewest(),
      );
      if (!wasMissingDuringCatchUp) missingUpTo = null;
    },

    closeGaps(): void {
      if (mayHaveGap) void gaps.request();
    },

    /** Shows stored messages first, then asks the service for the rest of the page. */
    async fetchOlder(start: RoomSequence): Promise<void> {
      let before = start;
      const prepend = (page: { messages: RoomMessage[]; hasMore: boolean }): boolean => {
        const changed = withOlderPage(getShown(), before, page);
        if (changed) show(changed);
        before = getShown().messages[0]?.sequence ?? before;
        return changed !== null;
      };
      const older = await stored.readOlder(before).catch(() => ({ messages: [], hasMore: true }));
      if (!prepend(older) || older.messages.length === limit || !getShown().hasOlder) return;
      const bound = { before };
      const page = await client.listMessages(roomId, { ...bound, limit });
      if (prepend(page)) await savePage(page, bound);
    },

    /**
     * Call this when the room's entry in the list of rooms has changed. Its last sequence reveals
     * messages whose event was lost.
     */
    onListChange(room: Pick<Room, 'lastSequence'>): void {
      if (!missingUpTo && getShown().tail !== null && isBehind(room))
        noteMissing(room.lastSequence);
    },

    onMessageEvent(message: RoomMessage | undefined): void {
      const isNext = message?.roomId === roomId && followsTail(getShown(), message.sequence);
      if (isNext) void addNext(message);
      else noteMissing(message?.sequence ?? '0');
    },

    /** Shows a message that the person has sent, even if messages before it are missing. */
    async addOwn(message: RoomMessage): Promise<void> {
      if (followsTail(getShown(), message.sequence)) return addNext(message);
      noteMissing(message.sequence);
      show(withMessage(getShown(), message));
      await stored.save([message], null);
    },
  };
}

import { inBatches } from '@/model/async/inBatches';
import type {
  RoomMember,
  RoomMessage,
  RoomSequence,
  RoomStretch,
  RoomSummary,
} from '@/model/room/room';
import { decrementRoomSequence, isAfterRoomSequence } from '@/model/room/roomSequence';
import { hasGap, holdsMessages, mergeRoomSyncWindow } from '@/model/room/roomWindow';
import { withIncomingMessage } from '@/model/stores/roomListSnapshot';
import { contextOf, type RoomContext, type StoredRoomStore } from '@/rooms/storedRoom';
import type { db } from '@/storage/database/db';
import type { RoomProgress } from '@/storage/rooms/roomMessageStore';
import type { RoomHistoryPorts } from '@/sync/replica/rooms/roomHistory';
import type { ShownMessages } from './roomTail';
import { ROOM_PAGE_SIZE } from './surfaceRules';

export type ConversationStore = StoredRoomStore &
  RoomHistoryPorts['store'] &
  Pick<typeof db, 'getRoomMessages'>;

/**
 * The stored part of a room that is shown when the room opens. `tail` is null if it is unknown, or
 * if less than a page is stored although older messages exist. In both cases, the newest page is
 * fetched.
 */
export interface StoredOpening extends Omit<RoomContext, 'members'>, ShownMessages {
  /** Whether messages are missing between these and older stored ones. */
  hasGap: boolean;
}

/** The arguments of one call of `save`. */
interface Part {
  messages: readonly RoomMessage[];
  stretch: RoomStretch | null;
}

/** The rows directly before the sequence `before`, back to the first gap. */
function withoutGapBefore(rows: readonly RoomMessage[], before: RoomSequence): RoomMessage[] {
  const lastBreak = rows.findLastIndex(({ sequence }, index) =>
    isAfterRoomSequence(decrementRoomSequence(rows[index + 1]?.sequence ?? before), sequence),
  );
  return rows.slice(lastBreak + 1);
}

/** The stored messages of one room. The replica writes to them at the same time. */
export function storedConversation(store: ConversationStore, accountId: string, roomId: string) {
  function withNewest(summary: RoomSummary, newest: RoomMessage | undefined): RoomSummary {
    if (!newest || isAfterRoomSequence(summary.historyFromSequence, newest.sequence))
      return summary;
    return withIncomingMessage(summary, newest, accountId) ?? summary;
  }

  function withPart({ summary, window }: RoomProgress, { messages, stretch }: Part): RoomProgress {
    return {
      summary: withNewest(summary, messages.at(-1)),
      window: stretch
        ? mergeRoomSyncWindow(window, {
            ...stretch,
            accountId,
            roomId,
            serverLastSequence: stretch.windowEndSequence,
          })
        : window,
    };
  }

  const write = inBatches((parts: Part[]) =>
    store.saveRoomProgress(
      accountId,
      roomId,
      parts.flatMap(({ messages }) => messages),
      (held) => parts.reduce(withPart, held),
    ),
  );

  return {
    async readNewest(): Promise<StoredOpening | null> {
      // Read the window before the rows. Rows are written before the window that covers them, so
      // every message in the window is then found.
      const [summaries, stored] = await Promise.all([
        store.getRoomSummaries(accountId),
        store.getRoomSyncState(accountId, roomId),
      ]);
      const summary = summaries.find(({ id }) => id === roomId);
      if (!summary) return null;
      const window = holdsMessages(stored) ? stored : null;
      const rows = await store.getRoomMessages(accountId, roomId, { limit: ROOM_PAGE_SIZE + 1 });
      // A catch-up fetches the messages missing after the window, but nothing fetches those missing
      // before it. Older rows are therefore only shown back to the first gap. Without a window, that
      // applies to all rows.
      const start = rows.findIndex(
        ({ sequence }) => window && !isAfterRoomSequence(window.windowStartSequence, sequence),
      );
      const split = start >= 0 ? start : Math.max(0, rows.length - 1);
      const newer = rows.slice(split);
      const older = withoutGapBefore(rows.slice(0, split), newer[0]?.sequence ?? '0');
      const messages = [...older, ...newer].slice(-ROOM_PAGE_SIZE);
      const isPage = messages.length === ROOM_PAGE_SIZE || !window?.hasOlder;
      return {
        ...contextOf(summary),
        messages,
        hasOlder: rows.length > messages.length || Boolean(window?.hasOlder),
        tail: (isPage && window?.windowEndSequence) || null,
        hasGap: hasGap(window),
      };
    },

    async readMembers(): Promise<RoomMember[]> {
      return (await store.getRoomMembers(accountId, roomId)).map(({ payload }) => payload);
    },

    /**
     * Reads the messages before the sequence `before`, back to the first gap, but at most a page.
     */
    async readOlder(before: RoomSequence): Promise<{ messages: RoomMessage[]; hasMore: boolean }> {
      const window = await store.getRoomSyncState(accountId, roomId);
      const rows = await store.getRoomMessages(accountId, roomId, {
        before,
        limit: ROOM_PAGE_SIZE,
      });
      const messages = withoutGapBefore(rows, before);
      const oldest = messages[0]?.sequence ?? before;
      const isFirst = window?.windowStartSequence === oldest && !window.hasOlder;
      return { messages, hasMore: !isFirst };
    },

    /**
     * `stretch`: the range of sequences that these messages cover without a gap. If it is null, the
     * window of stored messages is not extended. A failed write is ignored, because the replica
     * fetches the messages again.
     */
    async save(messages: readonly RoomMessage[], stretch: RoomStretch | null): Promise<void> {
      if (messages.length > 0) await write({ messages, stretch }).catch(() => {});
    },
  };
}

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

/** Its tail is null when the store does not say where it is, or has next to nothing. */
export interface StoredOpening extends Omit<RoomContext, 'members'>, ShownMessages {
  /** Between these and older ones that are stored too, some are missing. */
  hasGap: boolean;
}

/** What one call of `save` adds. */
interface Part {
  messages: readonly RoomMessage[];
  stretch: RoomStretch | null;
}

/** Those of the rows that lead up to `before` without a gap. */
function continuing(rows: readonly RoomMessage[], before: RoomSequence): RoomMessage[] {
  const lastBreak = rows.findLastIndex(({ sequence }, index) =>
    isAfterRoomSequence(decrementRoomSequence(rows[index + 1]?.sequence ?? before), sequence),
  );
  return rows.slice(lastBreak + 1);
}

/** The phone's copy of one room's messages, which the replica fills at the same time. */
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
      // The window first: rows only come before the window that stands for them.
      const [summaries, stored] = await Promise.all([
        store.getRoomSummaries(accountId),
        store.getRoomSyncState(accountId, roomId),
      ]);
      const summary = summaries.find(({ id }) => id === roomId);
      if (!summary) return null;
      const window = holdsMessages(stored) ? stored : null;
      const rows = await store.getRoomMessages(accountId, roomId, { limit: ROOM_PAGE_SIZE + 1 });
      // A catch-up closes the gaps above the window. Below it, or without one, nothing would.
      const start = rows.findIndex(
        ({ sequence }) => window && !isAfterRoomSequence(window.windowStartSequence, sequence),
      );
      const split = start >= 0 ? start : Math.max(0, rows.length - 1);
      const upper = rows.slice(split);
      const lower = continuing(rows.slice(0, split), upper[0]?.sequence ?? '0');
      const messages = [...lower, ...upper].slice(-ROOM_PAGE_SIZE);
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

    /** At most a page, and only as far as the rows continue a list that begins at `before`. */
    async readOlder(before: RoomSequence): Promise<{ messages: RoomMessage[]; hasMore: boolean }> {
      const window = await store.getRoomSyncState(accountId, roomId);
      const rows = await store.getRoomMessages(accountId, roomId, {
        before,
        limit: ROOM_PAGE_SIZE,
      });
      const messages = continuing(rows, before);
      const oldest = messages[0]?.sequence ?? before;
      const isFirst = window?.windowStartSequence === oldest && !window.hasOlder;
      return { messages, hasMore: !isFirst };
    },

    /**
     * `stretch`: in it the service has no other messages than these. Without one the window stays as
     * it is. What cannot be written, the replica brings.
     */
    async save(messages: readonly RoomMessage[], stretch: RoomStretch | null): Promise<void> {
      if (messages.length > 0) await write({ messages, stretch }).catch(() => {});
    },
  };
}

import type { RoomMessage, RoomSequence, RoomSummary } from '@/model/room';
import { decrementRoomSequence, isAfterRoomSequence } from '@/model/roomSequence';
import { type RoomContext, readStoredRoom, type StoredRoomStore } from '@/rooms/storedRoom';
import type { db } from '@/storage/db';
import { withIncomingMessage } from '@/storage/roomListSnapshot';
import { holdsMessages, mergeRoomSyncWindow } from './roomSyncWindow';

export const ROOM_PAGE_SIZE = 50;

export type ConversationStore = StoredRoomStore &
  Pick<typeof db, 'getRoomMessages' | 'getRoomSyncState' | 'saveRoomProgress'>;

/** Between these two, both included, the service has no other messages than those given with it. */
export interface Stretch {
  from: RoomSequence;
  through: RoomSequence;
  hasOlder: boolean;
}

export interface StoredOpening extends RoomContext {
  messages: RoomMessage[];
  hasOlder: boolean;
  /** Up to here nothing is missing; null when the store does not say. */
  tail: RoomSequence | null;
}

/** The phone's copy of one room's messages, which the replica fills at the same time. */
export function storedConversation(store: ConversationStore, accountId: string, roomId: string) {
  function withNewest(summary: RoomSummary, newest: RoomMessage | undefined): RoomSummary {
    if (!newest || isAfterRoomSequence(summary.historyFromSequence, newest.sequence))
      return summary;
    return withIncomingMessage(summary, newest, accountId) ?? summary;
  }

  return {
    async readNewest(): Promise<StoredOpening | null> {
      // The window first: rows only come before the window that stands for them.
      const [context, stored] = await Promise.all([
        readStoredRoom(store, accountId, roomId),
        store.getRoomSyncState(accountId, roomId),
      ]);
      if (!context) return null;
      const window = holdsMessages(stored) ? stored : null;
      const rows = await store.getRoomMessages(accountId, roomId, {
        after: decrementRoomSequence(window?.windowStartSequence ?? '0'),
        limit: ROOM_PAGE_SIZE + 1,
      });
      return {
        ...context,
        messages: rows.slice(-ROOM_PAGE_SIZE),
        hasOlder: rows.length > ROOM_PAGE_SIZE || Boolean(window?.hasOlder),
        tail: window?.windowEndSequence ?? null,
      };
    },

    /** At most a page, and only as far as the rows continue a list that begins at `before`. */
    async readOlder(before: RoomSequence): Promise<{ messages: RoomMessage[]; hasMore: boolean }> {
      const window = await store.getRoomSyncState(accountId, roomId);
      const rows = await store.getRoomMessages(accountId, roomId, {
        before,
        limit: ROOM_PAGE_SIZE,
      });
      const messages: RoomMessage[] = [];
      let oldest = before;
      for (const row of rows.reverse()) {
        if (isAfterRoomSequence(decrementRoomSequence(oldest), row.sequence)) break;
        messages.unshift(row);
        oldest = row.sequence;
      }
      const isFirst = window?.windowStartSequence === oldest && !window.hasOlder;
      return { messages, hasMore: !isFirst };
    },

    /** Without a stretch the window stays as it is. What cannot be written, the replica brings. */
    async save(messages: readonly RoomMessage[], stretch: Stretch | null): Promise<void> {
      if (messages.length === 0) return;
      await store
        .saveRoomProgress(accountId, roomId, messages, ({ summary, window }) => ({
          summary: withNewest(summary, messages.at(-1)),
          window: stretch
            ? mergeRoomSyncWindow(window, {
                ...{ accountId, roomId, hasOlder: stretch.hasOlder },
                windowStartSequence: stretch.from,
                windowEndSequence: stretch.through,
                serverLastSequence: stretch.through,
              })
            : window,
        }))
        .catch(() => {});
    },
  };
}

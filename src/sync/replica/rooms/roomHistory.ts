import type { RoomMessage, RoomSummary, RoomSyncState } from '@/model/room/room';
import {
  compareRoomSequence,
  incrementRoomSequence,
  maxRoomSequence,
} from '@/model/room/roomSequence';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { watchForLoss } from '@/storage/database/database';
import { withLatestMessage } from '@/storage/documents/roomListSnapshot';
import type { RoomMessageQuery } from '@/sync/account/clients/roomAccountClient';
import type { RoomReplicaContext } from '@/sync/replica/rooms/roomReplicaContext';

const PAGE_SIZE = 100;
const NONE = '0';

/**
 * Fetches the messages of rooms. A room's window is the stretch that the phone holds without a gap;
 * it is written after the messages that it stands for, so an interruption only repeats a page.
 * Nor does it pass a message that could not be read: the next sync asks for that page again.
 */
export class RoomHistory {
  /** The rooms whose latest sync has dropped a message. */
  private readonly withGap = new Set<string>();
  /** Whether what the sync of each room has stored is still there. */
  private readonly intact = new Map<string, () => boolean>();

  constructor(
    private readonly context: RoomReplicaContext,
    private readonly isStopped: () => boolean,
  ) {}

  async syncRoom(room: RoomSummary): Promise<void> {
    const { accountId, store } = this.context;
    this.intact.set(room.id, watchForLoss());
    const window = (await store.getRoomSyncState(accountId, room.id)) ?? {
      accountId,
      roomId: room.id,
      windowStartSequence: NONE,
      windowEndSequence: NONE,
      hasOlder: false,
      serverLastSequence: NONE,
      needsRepair: false,
      updatedAt: '',
    };
    this.withGap.delete(room.id);
    const begun =
      this.context.newestFirst && window.windowEndSequence === NONE
        ? await this.fetchNewest(room, window)
        : window;
    await this.fetchNewer(room, await this.backfillOlder(room, begun));
  }

  private async fetchNewest(room: RoomSummary, window: RoomSyncState): Promise<RoomSyncState> {
    const before = incrementRoomSequence(room.lastSequence);
    const { first, last, hasMore } = await this.fetchPage(room.id, { before });
    if (!first || !last) return window;
    return this.putWindow({
      ...window,
      windowStartSequence: first.sequence,
      windowEndSequence: last.sequence,
      hasOlder: hasMore,
      serverLastSequence: maxRoomSequence(room.lastSequence, last.sequence),
    });
  }

  /** Whoever begins with the newest page leaves older messages behind. */
  private async backfillOlder(room: RoomSummary, held: RoomSyncState): Promise<RoomSyncState> {
    let window = held;
    while (window.hasOlder && window.windowStartSequence !== NONE && !this.isStopped()) {
      const before = window.windowStartSequence;
      const { first, hasMore } = await this.fetchPage(room.id, { before });
      if (first) incrementRuntimeMetric('room_replica.backfill_pages');
      const start = first?.sequence ?? before;
      window = await this.putWindow({
        ...window,
        windowStartSequence: start,
        hasOlder: hasMore && compareRoomSequence(start, before) < 0,
        serverLastSequence: maxRoomSequence(room.lastSequence, window.serverLastSequence),
      });
    }
    return window;
  }

  private async fetchNewer(room: RoomSummary, held: RoomSyncState): Promise<void> {
    const { accountId, store } = this.context;
    let window = held;
    while (!this.isStopped()) {
      const { windowStartSequence: start, windowEndSequence: after } = window;
      const { first, last, hasMore } = await this.fetchPage(room.id, { after });
      if (last) {
        incrementRuntimeMetric('room_replica.pages');
        await store.changeRoomSummary(accountId, room.id, (now) => withLatestMessage(now, last));
      }
      const end = last?.sequence ?? after;
      window = await this.putWindow({
        ...window,
        windowStartSequence: start === NONE && first ? first.sequence : start,
        windowEndSequence: end,
        serverLastSequence: maxRoomSequence(room.lastSequence, end),
      });
      // After a page that leads no further, the next request would be the same again.
      if (!hasMore || compareRoomSequence(end, after) <= 0) return;
    }
  }

  /** Stores one page, and drops what the service no longer keeps. */
  private async fetchPage(
    roomId: string,
    from: RoomMessageQuery,
  ): Promise<{ first?: RoomMessage; last?: RoomMessage; hasMore: boolean }> {
    const { accountId, store, api } = this.context;
    const page = await api.listMessages(roomId, { ...from, limit: PAGE_SIZE });
    const { messages, hasMore, retentionCutoff } = page;
    if (messages.dropped) this.withGap.add(roomId);
    if (retentionCutoff) await store.pruneRoomMessagesBefore(accountId, roomId, retentionCutoff);
    await store.saveRoomMessages(accountId, roomId, messages);
    incrementRuntimeMetric('room_replica.messages', messages.length);
    return { first: messages[0], last: messages.at(-1), hasMore };
  }

  private async putWindow(window: RoomSyncState): Promise<RoomSyncState> {
    const written = { ...window, needsRepair: false, updatedAt: new Date().toISOString() };
    if (!this.withGap.has(window.roomId)) {
      await this.context.store.putRoomSyncState(written, this.intact.get(window.roomId));
    }
    return written;
  }
}

import { keepingHeld } from '@/model/read/answers';

import type { RoomMessage, RoomSummary } from '@/model/room';
import { compareRoomSequence } from '@/model/roomSequence';
import { incrementRuntimeMetric, setRuntimeGauge } from '@/model/runtimeMetrics';
import { toMs } from '@/model/time';
import { type RoomListSnapshot, withIncomingMessage } from '@/storage/roomListSnapshot';
import { isRoomAccountForbidden } from '@/sync/account/roomAccountClient';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import { RoomHistory } from '@/sync/replica/rooms/roomHistory';
import type { RoomReplicaContext } from '@/sync/replica/rooms/roomReplicaContext';

export interface RoomReplicaOptions extends RoomReplicaContext {
  /** Gets the stored rooms and join requests after each change. */
  onInventory?(inventory: RoomListSnapshot): void;
  /** The room has left the account. */
  onRoomRemoved?(roomId: string): void;
}

export interface RoomSyncWork {
  /** The list of rooms and the account's own join requests. */
  refreshInventory?: boolean;
  allRooms?: boolean;
  /** Those whose summary names a message that their window knows nothing of. */
  roomsBehind?: boolean;
  roomId?: string;
}

export const FULL_ROOM_SYNC: RoomSyncWork = { refreshInventory: true, allRooms: true };

const RETRY_MS = 5000;
const PENDING_ROOMS = 'room_replica.pending_rooms';

const byUrgency = (a: RoomSummary, b: RoomSummary): number =>
  Number(Boolean(b.pinnedAt)) - Number(Boolean(a.pinnedAt)) ||
  toMs(b.updatedAt) - toMs(a.updatedAt);

/** Every history begins at 1, so that floor hides nothing. */
const hasHigherFloor = (room: RoomSummary, held?: RoomSummary): boolean =>
  compareRoomSequence(room.historyFromSequence ?? '0', held?.historyFromSequence ?? '1') > 0;

/**
 * Keeps one account's rooms and their messages in the local database. Its progress lives there too,
 * so a new coordinator goes on where the last one stopped. What fails is tried again 5 s later.
 */
export class RoomReplicaSyncCoordinator {
  private readonly history: RoomHistory;
  private readonly loop = replicaLoop<RoomSyncWork>({
    pass: (requested) => this.run(requested),
    onFailure: (_error, requested) => {
      incrementRuntimeMetric('room_replica.rooms_failed');
      const roomIds = new Set(requested.flatMap((work) => work.roomId ?? []));
      this.scheduleRetry({ allRooms: requested.some((work) => work.allRooms) });
      for (const roomId of roomIds) this.scheduleRetry({ roomId });
    },
    onRest: () => setRuntimeGauge(PENDING_ROOMS, 0),
  });

  constructor(private readonly options: RoomReplicaOptions) {
    this.history = new RoomHistory(options, () => this.loop.stopped);
  }

  /** Settles with the run that serves the work; never fails. */
  requestSync(work: RoomSyncWork = { allRooms: true }): Promise<void> {
    return this.loop.request(work);
  }

  /** Stores a message that the relay brought. Its room is synced, which fetches what lies before it. */
  async ingestMessage(message: RoomMessage): Promise<void> {
    if (this.loop.stopped) return;
    const isKnownRoom = await this.storeMessage(message).catch(() => false);
    await this.requestSync({ refreshInventory: !isKnownRoom, roomId: message.roomId });
  }

  /** For good. A page on its way is not called back: give the coordinator a store that refuses it. */
  stop(): void {
    this.loop.stop();
    setRuntimeGauge(PENDING_ROOMS, 0);
  }

  async readInventory(): Promise<RoomListSnapshot> {
    const { accountId, store } = this.options;
    const [rooms, pendingRequests] = await Promise.all([
      store.getRoomSummaries(accountId),
      store.getRoomJoinRequests(accountId),
    ]);
    return { rooms, pendingRequests };
  }

  private async run(requested: RoomSyncWork[]): Promise<void> {
    const { accountId, store } = this.options;
    if (requested.some((work) => work.refreshInventory)) {
      try {
        await this.refreshInventory();
        incrementRuntimeMetric('room_replica.inventory_completed');
      } catch {
        incrementRuntimeMetric('room_replica.inventory_failed');
        this.scheduleRetry(FULL_ROOM_SYNC);
      }
    }

    const rooms: RoomSummary[] = [];
    for (const room of (await store.getRoomSummaries(accountId)).sort(byUrgency)) {
      if (await this.isRequested(room, requested)) rooms.push(room);
    }
    if (rooms.length === 0 || this.loop.stopped) return;
    setRuntimeGauge(PENDING_ROOMS, rooms.length);
    await this.loop.forEach(
      rooms,
      async (room) => {
        await this.history.syncRoom(room);
        incrementRuntimeMetric('room_replica.rooms_completed');
      },
      (room, error) => this.takeRoomFailure(room.id, error),
    );
    await this.publishInventory();
  }

  private async isRequested(room: RoomSummary, requested: RoomSyncWork[]): Promise<boolean> {
    if (requested.some((work) => work.allRooms || work.roomId === room.id)) return true;
    if (!requested.some((work) => work.roomsBehind)) return false;
    const window = await this.options.store.getRoomSyncState(this.options.accountId, room.id);
    return compareRoomSequence(room.lastSequence, window?.serverLastSequence ?? '0') > 0;
  }

  private async takeRoomFailure(roomId: string, error: unknown): Promise<void> {
    incrementRuntimeMetric('room_replica.rooms_failed');
    if (!isRoomAccountForbidden(error)) return this.scheduleRetry({ roomId });
    const { accountId, store, onRoomRemoved } = this.options;
    await store.removeRoom(accountId, roomId).catch(() => {});
    onRoomRemoved?.(roomId);
  }

  private scheduleRetry(work: RoomSyncWork): void {
    this.loop.requestLater(RETRY_MS, work);
  }

  private async refreshInventory(): Promise<void> {
    const { accountId, store, api, onRoomRemoved } = this.options;
    const [stored, listed, joinRequests] = await Promise.all([
      this.readInventory(),
      api.listRooms(),
      api.listMyJoinRequests(),
    ]);
    const rooms = keepingHeld(listed, stored.rooms);
    const unlisted = new Map(stored.rooms.map((room) => [room.id, room]));
    for (const room of rooms) {
      if (hasHigherFloor(room, unlisted.get(room.id))) {
        await store.applyRoomHistoryFloor(accountId, room.id, room.historyFromSequence);
      }
      unlisted.delete(room.id);
    }
    await Promise.all([
      store.replaceRoomSummaries(accountId, rooms),
      store.replaceRoomJoinRequests(accountId, keepingHeld(joinRequests, stored.pendingRequests)),
    ]);
    for (const roomId of unlisted.keys()) onRoomRemoved?.(roomId);
    await this.publishInventory();
  }

  private async publishInventory(): Promise<void> {
    if (!this.options.onInventory) return;
    const inventory = await this.readInventory();
    if (!this.loop.stopped) this.options.onInventory(inventory);
  }

  /** Gives whether the message's room is stored. */
  private async storeMessage(message: RoomMessage): Promise<boolean> {
    const { accountId, store } = this.options;
    await store.saveRoomMessages(accountId, message.roomId, [message]);
    return store.changeRoomSummary(accountId, message.roomId, (room) =>
      withIncomingMessage(room, message, accountId),
    );
  }
}

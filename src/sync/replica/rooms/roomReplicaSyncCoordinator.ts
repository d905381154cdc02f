import { inBatches } from '@/model/async/inBatches';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { withKnownRecords } from '@/model/read/answers';
import type { RoomMessage, RoomSequence, RoomSummary } from '@/model/room/room';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { hasReadFurther } from '@/model/room/roomReadMark';
import { compareRoomSequence } from '@/model/room/roomSequence';
import { incrementRuntimeMetric, setRuntimeGauge } from '@/model/session/runtimeMetrics';
import { type RoomListSnapshot, withIncomingMessage } from '@/model/stores/roomListSnapshot';
import { toMs } from '@/model/text/time';
import { deepEqual } from '@/model/value/deepEqual';
import type { db } from '@/storage/database/db';
import {
  isRoomAccountForbidden,
  type roomAccountClient,
} from '@/sync/account/clients/roomAccountClient';
import { RetryTimer } from '@/sync/engine/retryTimer';
import { replicaLoop } from '@/sync/replica/replicaLoop';
import {
  fetchMissingMessages,
  fetchNewestMessages,
  type RoomHistoryPorts,
} from '@/sync/replica/rooms/roomHistory';

interface RoomReplicaOptions {
  accountId: string;
  api: Pick<
    typeof roomAccountClient,
    'listRooms' | 'listMyJoinRequests' | 'listMessages' | 'updateReadState'
  >;
  store: Pick<
    typeof db,
    | 'getRoomSummaries'
    | 'replaceRoomSummaries'
    | 'removeRoom'
    | 'applyRoomHistoryFloor'
    | 'pruneRoomMessagesBefore'
    | 'getRoomSyncState'
    | 'saveRoomProgress'
    | 'getRoomJoinRequests'
    | 'replaceRoomJoinRequests'
  >;
  /** Gets the stored rooms and join requests after each change. */
  onInventory?(inventory: RoomListSnapshot): void;
  /** The service's list was stored, or has not come. */
  onListAnswer?(answer: 'failed' | 'answered'): void;
  /** A room's messages were brought up to date. */
  onRoomStored?(roomId: string): void;
  /** The room has left the account. */
  onRoomRemoved?(roomId: string): void;
}

interface RoomSyncWork {
  /** The list of rooms and the account's own join requests. */
  refreshInventory?: boolean;
  allRooms?: boolean;
  /** The inventory, and the rooms that have newer messages than those stored here. */
  look?: boolean;
  roomId?: string;
}

export const FULL_ROOM_SYNC: RoomSyncWork = { refreshInventory: true, allRooms: true };

const RETRY_MS = 5000;
const PENDING_ROOMS = 'room_replica.pending_rooms';

const byUrgency = (a: RoomSummary, b: RoomSummary): number =>
  Number(Boolean(b.pinnedAt)) - Number(Boolean(a.pinnedAt)) ||
  toMs(b.updatedAt) - toMs(a.updatedAt);

/**
 * Whether messages have to be removed, because the part of the history that the user may see begins later
 * than before. Every history begins at 1.
 */
const hasHigherFloor = (room: RoomSummary, held?: RoomSummary): boolean =>
  compareRoomSequence(room.historyFromSequence ?? '0', held?.historyFromSequence ?? '1') > 0;

/**
 * Keeps one account's rooms and their messages in the local database. Its progress is stored there too, so
 * a new coordinator goes on where the last one stopped. A room that fails is tried again 5 s later, the
 * list after growing pauses.
 */
export class RoomReplicaSyncCoordinator {
  private readonly history: RoomHistoryPorts;
  /**
   * For each room, the newest message for which a look has synced it. No other look syncs it for the same
   * one.
   */
  private readonly lookedFor = new Map<string, RoomSequence>();
  /** The stored rooms that the latest list lacked. */
  private missing = new Set<string>();
  /** For each room, the read mark that was last sent from here, also if the service has refused it. */
  private readonly sentReads = new Map<string, RoomSequence>();
  private readonly inventoryRetry = new RetryTimer(() => void this.requestSync(FULL_ROOM_SYNC));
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
  /** Fetches older messages. This begins for a room when its newest messages are stored. */
  private readonly fillLoop = replicaLoop<RoomSummary['id']>({
    pass: (roomIds) => this.fill(new Set(roomIds)),
    onFailure: (_error, roomIds) => {
      for (const roomId of roomIds) this.scheduleRetry({ roomId });
    },
  });
  /** Stores new messages of one room. Returns false, and stores none, if the room itself is not stored. */
  private readonly storeArrivals = inBatches(
    async (messages: RoomMessage[]) => {
      const { accountId, store, onRoomStored } = this.options;
      const roomId = messages[0]?.roomId ?? '';
      let isKnownRoom = false;
      await store.saveRoomProgress(accountId, roomId, messages, ({ summary, window }) => {
        isKnownRoom = true;
        const next = messages.reduce(
          (room, message) => withIncomingMessage(room, message, accountId) ?? room,
          summary,
        );
        return { summary: next, window };
      });
      if (isKnownRoom) onRoomStored?.(roomId);
      return isKnownRoom;
    },
    ({ roomId }) => roomId,
  );

  constructor(private readonly options: RoomReplicaOptions) {
    this.history = { ...options, isWanted: () => !this.loop.stopped };
  }

  /** Settles when the work is done; never fails. */
  requestSync(work: RoomSyncWork = { allRooms: true }): Promise<void> {
    return this.loop.request(work);
  }

  /** Stores a message from the relay, and syncs its room, since earlier messages may be missing. */
  async ingestMessage(message: RoomMessage): Promise<void> {
    if (this.loop.stopped) return;
    const isKnownRoom = await this.storeArrivals(message).catch(() => false);
    await this.requestSync({ refreshInventory: !isKnownRoom, roomId: message.roomId });
  }

  /** Ends the coordinator for good. A page may still arrive, so the store must then refuse to write. */
  stop(): void {
    this.loop.stop();
    this.fillLoop.stop();
    this.inventoryRetry.reset();
    setRuntimeGauge(PENDING_ROOMS, 0);
  }

  async readInventory(): Promise<RoomListSnapshot> {
    const { accountId, store } = this.options;
    const [rooms, pendingRequests] = await Promise.all([
      this.readRooms(),
      store.getRoomJoinRequests(accountId),
    ]);
    return { rooms, pendingRequests };
  }

  /** The rooms on the account's list, without those that the user only visits. */
  private async readRooms(): Promise<RoomSummary[]> {
    const { accountId, store } = this.options;
    return (await store.getRoomSummaries(accountId)).filter(({ isVisited }) => !isVisited);
  }

  private async run(requested: RoomSyncWork[]): Promise<void> {
    if (requested.some((work) => work.refreshInventory)) {
      try {
        await this.refreshInventory();
        incrementRuntimeMetric('room_replica.inventory_completed');
        this.inventoryRetry.reset();
      } catch {
        incrementRuntimeMetric('room_replica.inventory_failed');
        this.noteAnswer('failed');
        if (!this.loop.stopped) this.inventoryRetry.schedule();
      }
    } else if (requested.some((work) => work.look)) {
      await this.lookAtInventory().catch(() => {
        incrementRuntimeMetric('room_replica.inventory_failed');
      });
    }

    const rooms: RoomSummary[] = [];
    for (const room of (await this.readRooms()).sort(byUrgency)) {
      if (await this.isRequested(room, requested)) rooms.push(room);
    }
    if (rooms.length === 0 || this.loop.stopped) return;
    setRuntimeGauge(PENDING_ROOMS, rooms.length);
    await this.loop.forEach(
      rooms,
      async (room) => {
        await fetchNewestMessages(this.history, room);
        void this.fillLoop.request(room.id);
        incrementRuntimeMetric('room_replica.rooms_completed');
        this.options.onRoomStored?.(room.id);
      },
      (room, error) => this.takeRoomFailure(room.id, error),
    );
    await this.publishInventory();
  }

  private async fill(roomIds: Set<string>): Promise<void> {
    const { accountId, store, onRoomStored } = this.options;
    const rooms = (await this.readRooms()).filter(({ id }) => roomIds.has(id)).sort(byUrgency);
    await this.fillLoop.forEach(
      rooms,
      async ({ id }) => {
        if (!(await store.getRoomSyncState(accountId, id))?.hasOlder) return;
        await fetchMissingMessages(this.history, id);
        onRoomStored?.(id);
      },
      (room, error) => this.takeRoomFailure(room.id, error),
    );
  }

  private async isRequested(room: RoomSummary, requested: RoomSyncWork[]): Promise<boolean> {
    if (requested.some((work) => work.allRooms || work.roomId === room.id)) return true;
    if (!requested.some((work) => work.look) || this.wasLookedFor(room)) return false;
    const window = await this.options.store.getRoomSyncState(this.options.accountId, room.id);
    const isBehind = compareRoomSequence(room.lastSequence, window?.serverLastSequence ?? '0') > 0;
    if (isBehind) this.lookedFor.set(room.id, room.lastSequence);
    return isBehind;
  }

  private wasLookedFor({ id, lastSequence }: RoomSummary): boolean {
    return this.lookedFor.get(id) === lastSequence;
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
    this.lookedFor.clear();
    const { stored, listed } = await this.fetchInventory();
    try {
      await this.storeInventory(listed, stored);
    } catch (error) {
      // If the list can't be stored, it can still be shown.
      if (!this.loop.stopped) this.options.onInventory?.(listed);
      throw error;
    }
    await this.publishInventory();
    this.noteAnswer('answered');
  }

  private noteAnswer(answer: 'failed' | 'answered'): void {
    if (!this.loop.stopped) this.options.onListAnswer?.(answer);
  }

  private async lookAtInventory(): Promise<void> {
    const { stored, listed } = await this.fetchInventory();
    const isStored = ({ id }: RoomSummary) => stored.rooms.some((room) => room.id === id);
    // A room that is listed but refuses its messages is removed after the look. Without this filter each
    // look would bring it back.
    const rooms = listed.rooms.filter((room) => isStored(room) || !this.wasLookedFor(room));
    await this.storeInventory({ ...listed, rooms }, stored);
    if (!deepEqual(await this.readInventory(), stored)) await this.publishInventory();
    this.noteAnswer('answered');
  }

  private async fetchInventory(): Promise<Record<'stored' | 'listed', RoomListSnapshot>> {
    const { api } = this.options;
    const [stored, rooms, joinRequests] = await Promise.all([
      this.readInventory().catch((): RoomListSnapshot => ({ rooms: [], pendingRequests: [] })),
      api.listRooms(),
      api.listMyJoinRequests(),
    ]);
    const pendingRequests = withKnownRecords(joinRequests, stored.pendingRequests);
    return { stored, listed: { rooms: withKnownRecords(rooms, stored.rooms), pendingRequests } };
  }

  private async storeInventory(
    { rooms, pendingRequests }: RoomListSnapshot,
    stored: RoomListSnapshot,
  ): Promise<void> {
    const { accountId, store, onRoomRemoved } = this.options;
    const unlisted = new Map(stored.rooms.map((room) => [room.id, room]));
    for (const room of rooms) {
      if (hasHigherFloor(room, unlisted.get(room.id))) {
        await store.applyRoomHistoryFloor(accountId, room.id, room.historyFromSequence);
      }
      unlisted.delete(room.id);
    }
    // With a room its messages and its draft are deleted, so it is removed only if two lists in a row lack
    // it.
    const spared = [...unlisted.keys()].filter((roomId) => !this.missing.has(roomId));
    this.missing = new Set(unlisted.keys());
    if (spared.length > 0) this.scheduleRetry(FULL_ROOM_SYNC);
    await Promise.all([
      store.replaceRoomSummaries(accountId, rooms, spared),
      store.replaceRoomJoinRequests(accountId, pendingRequests),
    ]);
    for (const roomId of unlisted.keys()) if (!spared.includes(roomId)) onRoomRemoved?.(roomId);
    this.sendMissingReads(stored.rooms, rooms);
  }

  /** Sends read marks that the service lacks: the room or the app was closed before they arrived. */
  private sendMissingReads(stored: readonly RoomSummary[], listed: readonly RoomSummary[]): void {
    const held = new Map(stored.map((room) => [room.id, room]));
    for (const room of listed) {
      const { lastReadSequence: read } = held.get(room.id) ?? {};
      const isMissing = read && hasReadFurther({ lastReadSequence: read }, room);
      if (!isMissing || hasLeftRoom(room) || this.sentReads.get(room.id) === read) continue;
      this.sentReads.set(room.id, read);
      this.options.api.updateReadState(room.id, read).catch((error) => {
        if (!isDenied(error)) this.sentReads.delete(room.id);
      });
    }
  }

  private async publishInventory(): Promise<void> {
    if (!this.options.onInventory) return;
    const inventory = await this.readInventory();
    if (!this.loop.stopped) this.options.onInventory(inventory);
  }
}

import { emitHostEvent, signedInId } from '@/desktop/host/events';
import { delay } from '@/model/async/delay';
import { type RoomBusEvent, subscribeRoomEvents } from '@/model/room/roomEvents';
import { NEWEST_PATIENCE_MS } from '@/model/room/roomWindow';
import { DesktopHostError } from '@/platform/desktopHost/call';
import { accountRoomPorts } from '@/rooms/conversation/accountRoomPorts';
import { createRoomConversation } from '@/rooms/conversation/roomConversation';
import type { RoomConversation } from '@/rooms/conversation/roomConversationState';
import { useAuthStore } from '@/service/sign-in/authStore';

interface OpenRoom extends RoomConversation {
  /** Settles when the room's last load from the service has ended. Never fails. */
  loaded(): Promise<void>;
  /** Settles when the newest messages are stored, at the latest after `NEWEST_PATIENCE_MS`. */
  newestStored(): Promise<void>;
  /** Loads the room again if the list of rooms is outdated, as after the computer has slept. */
  refresh(): void;
}

/** The open rooms, in the order in which they were last requested. */
const rooms = new Map<string, OpenRoom>();
const KEPT_OPEN = 3;

const announceRevision = (roomId: string, ...scopes: string[]) =>
  emitHostEvent('room-revision', { roomId, scopes });

function close(roomId: string): void {
  rooms.get(roomId)?.stop?.();
  rooms.delete(roomId);
}

// The open rooms are closed when the account changes, because the database is emptied then.
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id !== before.user?.id) for (const roomId of [...rooms.keys()]) close(roomId);
});

function open(accountId: string, roomId: string): OpenRoom {
  const ports = accountRoomPorts(accountId, roomId);
  /**
   * For each writing method of the store, the values that were announced after its last write. Two methods
   * can write at the same time. When the first ends and announces the new values, the second is still
   * writing, so windows may read old values. So the second announces the same values again when it ends.
   */
  const announced = new Map<PropertyKey, unknown[]>();

  let isSaved = () => {};
  let loaded = Promise.resolve();
  let newestStored = Promise.resolve();

  function announceContext(write: PropertyKey): void {
    const { room, members, state } = conversation.getState();
    const now = [room, members, state];
    if (now.every((value, index) => value === announced.get(write)?.[index])) return;
    announced.set(write, now);
    announceRevision(roomId, 'members', 'messages');
  }

  /** Announces a revision after each write, so that windows read the database again. */
  const store = new Proxy(ports.store, {
    get(target, name) {
      const call: (...args: unknown[]) => Promise<unknown> = Reflect.get(target, name);
      return async (...args: unknown[]) => {
        const result = await call(...args);
        if (name === 'saveRoomProgress') {
          isSaved();
          announceRevision(roomId, 'messages');
        } else if (!String(name).startsWith('get')) announceContext(name);
        return result;
      };
    },
  });

  // Windows publish `room.replica.updated` themselves when they receive a revision. Answering that event with
  // another revision would never end.
  const subscribeEvents = (listener: (news: RoomBusEvent) => unknown) =>
    subscribeRoomEvents((news) => news.event !== 'room.replica.updated' && listener(news));

  const conversation = createRoomConversation({ ...ports, store, subscribeEvents });
  conversation.subscribe(() => {
    // Windows must also learn that the person may not see the room any more.
    if (conversation.getState().state === 'forbidden') announceContext('removeRoom');
  });
  conversation.start?.();

  function load(): void {
    const saved = new Promise<void>((resolve) => {
      isSaved = resolve;
    });
    loaded = conversation.loadInitial();
    // Nobody has to wait if the list of rooms is fresh: it shows whether the stored messages are the
    // newest.
    if (ports.listed.isCurrent()) return;
    newestStored = Promise.race([saved, loaded, delay(NEWEST_PATIENCE_MS)]);
  }
  load();

  return {
    ...conversation,
    loaded: () => loaded,
    newestStored: () => newestStored,
    refresh() {
      if (conversation.getState().state === 'ready' && !ports.listed.isCurrent()) load();
    },
  };
}

/**
 * Opens a room for a window, or returns the open one. The replica of all rooms stores only
 * messages; an open room also loads its members and details, like the room on a phone's screen. The
 * last few rooms that were requested stay open.
 */
export function openRoom(accountId: string, roomId: string): OpenRoom {
  if (accountId !== signedInId()) {
    throw new DesktopHostError('AUTH_REQUIRED', 'That account is not signed in.');
  }
  const openedBefore = rooms.get(roomId);
  openedBefore?.refresh();
  const room = openedBefore ?? open(accountId, roomId);
  // Moves the room to the end of the map. If too many rooms are open, the first one is closed.
  rooms.delete(roomId);
  rooms.set(roomId, room);
  const [oldest] = rooms.keys();
  if (rooms.size > KEPT_OPEN && oldest !== undefined) close(oldest);
  if (room.getState().state === 'forbidden') {
    throw new DesktopHostError('FORBIDDEN', 'The room may not be seen.');
  }
  return room;
}

/** Returns an open room after its load from the service has ended. */
export async function openRoomLoaded(roomId: string): Promise<OpenRoom | undefined> {
  const room = rooms.get(roomId);
  await room?.loaded();
  return room;
}

/**
 * Settles when the newest messages of an open room are stored, or after a short wait. Until then,
 * its stored messages may be old.
 */
export const newestMessagesStored = async (roomId: string): Promise<void> =>
  rooms.get(roomId)?.newestStored();

/** Waits until the open rooms that are missing in `stored` are loaded. Returns whether any were missing. */
export async function awaitUnstoredRooms(stored: readonly { id: string }[]): Promise<boolean> {
  const missing = [...rooms].filter(([roomId]) => !stored.some(({ id }) => id === roomId));
  await Promise.all(missing.map(([, room]) => room.loaded()));
  return missing.length > 0;
}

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
  asked(): Promise<void>;
  /** Settles when the newest messages are stored, at the latest after `NEWEST_PATIENCE_MS`. */
  caughtUp(): Promise<void>;
  /** Loads the room again unless the list of rooms is up to date. The computer may have slept. */
  lookAgain(): void;
}

/** The open rooms. The one that was requested last stands at the end. */
const rooms = new Map<string, OpenRoom>();
const KEPT_OPEN = 3;

const tellRevision = (roomId: string, ...scopes: string[]) =>
  emitHostEvent('room-revision', { roomId, scopes });

function close(roomId: string): void {
  rooms.get(roomId)?.stop?.();
  rooms.delete(roomId);
}

// A change of the account empties the database, so the open rooms are closed.
useAuthStore.subscribe(({ user }, before) => {
  if (user?.id !== before.user?.id) for (const roomId of [...rooms.keys()]) close(roomId);
});

function open(accountId: string, roomId: string): OpenRoom {
  const ports = accountRoomPorts(accountId, roomId);
  /**
   * What was last announced, for each kind of write. Writes overlap: when one has ended, another
   * may still have to store the same values, and has to announce them again.
   */
  const told = new Map<PropertyKey, unknown[]>();

  let isSaved = () => {};
  let asked = Promise.resolve();
  let caughtUp = Promise.resolve();

  function tellContext(write: PropertyKey): void {
    const { room, members, state } = conversation.getState();
    const now = [room, members, state];
    if (now.every((value, index) => value === told.get(write)?.[index])) return;
    told.set(write, now);
    tellRevision(roomId, 'members', 'messages');
  }

  /** Announces a revision after each write, so that windows read the database again. */
  const store = new Proxy(ports.store, {
    get(target, name) {
      const call: (...args: unknown[]) => Promise<unknown> = Reflect.get(target, name);
      return async (...args: unknown[]) => {
        const result = await call(...args);
        if (name === 'saveRoomProgress') {
          isSaved();
          tellRevision(roomId, 'messages');
        } else if (!String(name).startsWith('get')) tellContext(name);
        return result;
      };
    },
  });

  function subscribeEvents(listener: (news: RoomBusEvent) => unknown): () => void {
    return subscribeRoomEvents((news) => {
      // Windows publish `room.replica.updated` when they receive a revision. Answering that would
      // never end.
      if (news.event === 'room.replica.updated') return;
      if (conversation.getState().state !== 'forbidden') listener(news);
      else if (news.event === 'room.sync.request' || news.roomId === roomId) {
        // The person may have been let in again. The next request opens the room anew.
        close(roomId);
        tellRevision(roomId, 'members', 'messages');
      }
    });
  }

  const conversation = createRoomConversation({ ...ports, store, subscribeEvents });
  conversation.subscribe(() => {
    if (conversation.getState().state === 'forbidden') tellContext('removeRoom');
  });
  conversation.start?.();

  function ask(): void {
    const saved = new Promise<void>((resolve) => {
      isSaved = resolve;
    });
    asked = conversation.loadInitial();
    if (ports.listed.isCurrent()) return;
    caughtUp = Promise.race([saved, asked, delay(NEWEST_PATIENCE_MS)]);
  }
  ask();

  return {
    ...conversation,
    asked: () => asked,
    caughtUp: () => caughtUp,
    lookAgain() {
      if (conversation.getState().state === 'ready' && !ports.listed.isCurrent()) ask();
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
  const held = rooms.get(roomId);
  held?.lookAgain();
  const room = held ?? open(accountId, roomId);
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
export async function openRoomAsked(roomId: string): Promise<OpenRoom | undefined> {
  const room = rooms.get(roomId);
  await room?.asked();
  return room;
}

/** Until the newest messages have been stored, the stored copy of an open room may be old. */
export const openRoomCaughtUp = async (roomId: string): Promise<void> =>
  rooms.get(roomId)?.caughtUp();

/** Waits for the open rooms that are not among the stored ones. Returns whether there were any. */
export async function askForMissingRooms(stored: readonly { id: string }[]): Promise<boolean> {
  const missing = [...rooms].filter(([roomId]) => !stored.some(({ id }) => id === roomId));
  await Promise.all(missing.map(([, room]) => room.asked()));
  return missing.length > 0;
}

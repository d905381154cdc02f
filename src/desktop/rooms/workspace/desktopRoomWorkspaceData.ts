import { createStore } from 'zustand/vanilla';
import { desktopRoomLoss } from '@/desktop/rooms/desktopRoomDataPort';
import { currentOnly } from '@/model/async/currentOnly';
import type { Room, RoomMember } from '@/model/room/room';
import {
  isRoomMessageRevision,
  type RoomBusEvent,
  subscribeRoomEvents,
} from '@/model/room/roomEvents';
import { readable } from '@/model/screen/screenModel';
import { endAll } from '@/model/screen/whenever';
import { orHeld } from '@/model/value/deepEqual';
import type { RoomWorkspaceSource } from '@/rooms/workspace/roomWorkspace';
import type { RoomWorkspaceData } from '@/rooms/workspace/roomWorkspaceData';
import { RetryTimer } from '@/sync/engine/retryTimer';

interface Snapshot {
  room: Room;
  members: RoomMember[];
}

export interface DesktopRoomWorkspacePorts {
  accountId: string;
  roomId: string;
  isSignedIn(): boolean;
  readRoom(accountId: string, roomId: string): Promise<Pick<Snapshot, 'room'>>;
  readMembers(accountId: string, roomId: string): Promise<RoomMember[]>;
}

/** The rooms read last, so that one opened again shows at once. The newest read stands last. */
const recent = new Map<string, Snapshot>();
const RECENT_ROOMS = 12;

function remember(key: string, snapshot: Snapshot): void {
  recent.delete(key);
  recent.set(key, snapshot);
  const [oldest] = recent.keys();
  if (recent.size > RECENT_ROOMS && oldest !== undefined) recent.delete(oldest);
}

function concerns(news: RoomBusEvent, roomId: string): boolean {
  switch (news.event) {
    case 'room.replica.updated':
      return (news.roomId ?? roomId) === roomId && !isRoomMessageRevision(news);
    case 'room.membership.updated':
    case 'room.binding.updated':
      return news.roomId === roomId;
    default:
      return false;
  }
}

/** A room and its members as the host holds them, read again at each change. The newest read counts. */
export function createDesktopRoomWorkspaceData(
  ports: DesktopRoomWorkspacePorts,
): RoomWorkspaceSource {
  const { accountId, roomId, isSignedIn } = ports;
  const key = `${accountId}:${roomId}`;
  const known = recent.get(key);
  const shown = createStore<RoomWorkspaceData>(() => ({
    room: known?.room ?? null,
    members: known?.members ?? [],
    membersLoaded: known !== undefined,
    hasAsked: false,
    loadState: known ? 'ready' : 'loading',
  }));
  const loads = currentOnly();
  const retry = new RetryTimer(() => void load());
  let end = () => {};

  function takeFailure(error: unknown): void {
    const loss = desktopRoomLoss(error);
    if (loss) {
      const nothing = { room: null, members: [], membersLoaded: false, hasAsked: true };
      shown.setState({ ...nothing, loadState: 'unavailable' });
      return;
    }
    if (!shown.getState().room) shown.setState({ hasAsked: true, loadState: 'failed' });
    retry.schedule();
  }

  /** Leaves what is shown until it knows better, and does not wait with the room for its members. */
  async function load(): Promise<void> {
    if (!isSignedIn()) return;
    const isLatest = loads.begin();
    const isWanted = () => isLatest() && isSignedIn();
    try {
      const membersRead = ports.readMembers(accountId, roomId);
      membersRead.catch(() => {});
      const { room } = await ports.readRoom(accountId, roomId);
      if (!isWanted()) return;
      shown.setState(({ room: held }) => ({ room: orHeld(held, room), loadState: 'ready' }));
      const members = await membersRead;
      remember(key, { room, members });
      if (!isWanted()) return;
      retry.reset();
      shown.setState((held) => ({
        members: orHeld(held.members, members),
        membersLoaded: true,
        hasAsked: true,
      }));
    } catch (error) {
      if (desktopRoomLoss(error)) recent.delete(key);
      if (isWanted()) takeFailure(error);
    }
  }

  return {
    ...readable(shown),
    retry: load,
    start(): void {
      end = endAll(
        loads.cancel,
        () => retry.reset(),
        subscribeRoomEvents((news) => concerns(news, roomId) && void load()),
      );
    },
    stop: () => end(),
    focus() {
      void load();
      return loads.cancel;
    },
  };
}

import { singleFlight } from '@/model/async/singleFlight';
import type { RoomMessage, RoomSequence, RoomSyncState } from '@/model/room/room';
import {
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
} from '@/model/room/roomSequence';
import {
  hasGap,
  isFarBehind,
  mergeRoomSyncWindow,
  type PageBound,
  type RoomWindow,
  stretchOf,
} from '@/model/room/roomWindow';
import { incrementRuntimeMetric } from '@/model/session/runtimeMetrics';
import { withLatestMessage } from '@/model/stores/roomListSnapshot';
import type { db } from '@/storage/database/db';
import type { roomAccountClient } from '@/sync/account/clients/roomAccountClient';

const PAGE_SIZE = 100;
const NONE = '0';

export interface RoomHistoryPorts {
  accountId: string;
  api: Pick<typeof roomAccountClient, 'listMessages'>;
  store: Pick<typeof db, 'getRoomSyncState' | 'saveRoomProgress' | 'pruneRoomMessagesBefore'>;
  /** Whether anybody still wants the next page. */
  isWanted(): boolean;
}

/** A room, and the newest message that it is known to have. */
interface Room {
  id: string;
  lastSequence: RoomSequence;
}

interface HistoryPage {
  /** The newest message in it that could be read. */
  last: RoomMessage | undefined;
  hasMore: boolean;
  /** What the phone holds once the page is stored. */
  window: RoomSyncState;
}

/**
 * Stores one page together with the window that stands for it, and drops what the service no longer
 * keeps. The stored window does not pass a message that could not be read, so that the next sync
 * asks for that page again.
 */
async function fetchPage(
  { accountId, api, store }: RoomHistoryPorts,
  { id: roomId, lastSequence }: Room,
  from: PageBound,
): Promise<HistoryPage> {
  const page = await api.listMessages(roomId, { ...from, limit: PAGE_SIZE });
  const { messages, hasMore, retentionCutoff } = page;
  if (retentionCutoff) await store.pruneRoomMessagesBefore(accountId, roomId, retentionCutoff);
  const last = messages.at(-1);
  // The list of rooms shows nothing of what is fetched behind the newest message.
  const isNewest = from.before ? isAfter(from.before, lastSequence) : !hasMore;
  const next = {
    accountId,
    roomId,
    ...stretchOf(page, from, { lastSequence }),
    serverLastSequence: maxRoomSequence(lastSequence, last?.sequence ?? NONE),
  };
  let held: RoomSyncState | null = null;
  await store.saveRoomProgress(accountId, roomId, messages, ({ summary, window }) => {
    held = messages.dropped ? window : mergeRoomSyncWindow(window, next);
    const changed = isNewest && last && withLatestMessage(summary, last);
    return { summary: changed || summary, window: held };
  });
  incrementRuntimeMetric('room_replica.messages', messages.length);
  return { last, hasMore, window: mergeRoomSyncWindow(held, next) };
}

const roomOf = ({ roomId, serverLastSequence }: RoomSyncState): Room => ({
  id: roomId,
  lastSequence: serverLastSequence,
});

/** An open room and the replica of all rooms may be at the same gap. */
const fetchBelow = singleFlight(
  (ports: RoomHistoryPorts, room: Room, before: RoomSequence) => fetchPage(ports, room, { before }),
  ({ accountId }, { id }, before) => JSON.stringify([accountId, id, before]),
);

/** The newest messages of the room, whatever is missing before them. */
export async function fetchNewestMessages(ports: RoomHistoryPorts, room: Room): Promise<void> {
  const stored = await ports.store.getRoomSyncState(ports.accountId, room.id);
  let end = stored?.windowEndSequence ?? NONE;
  while (ports.isWanted()) {
    const isFar = isFarBehind(end, room.lastSequence, PAGE_SIZE);
    const before = incrementRoomSequence(room.lastSequence);
    const { last, hasMore } = await fetchPage(ports, room, isFar ? { before } : { after: end });
    if (!last || !isAfter(last.sequence, end)) return;
    incrementRuntimeMetric('room_replica.pages');
    // More may have come while the newest page was on its way.
    if (!isFar && !hasMore) return;
    end = last.sequence;
  }
}

/** Grows the window by one page, if the room has older messages. */
export async function fetchOlderMessages(ports: RoomHistoryPorts, roomId: string): Promise<void> {
  const window = await ports.store.getRoomSyncState(ports.accountId, roomId);
  if (window?.hasOlder) await fetchBelow(ports, roomOf(window), window.windowStartSequence);
}

/**
 * What is missing below the newest messages, from there downwards: all of it, or only the gaps.
 * `held` is a page that somebody has, and that the stored window need not stand for.
 */
export async function fetchMissingMessages(
  ports: RoomHistoryPorts,
  roomId: string,
  { onlyGaps = false, held = null }: { onlyGaps?: boolean; held?: RoomWindow | null } = {},
): Promise<void> {
  let window = await ports.store.getRoomSyncState(ports.accountId, roomId);
  if (held) window = mergeRoomSyncWindow(window, held);
  while (window && ports.isWanted() && (onlyGaps ? hasGap(window) : window.hasOlder)) {
    const page = await fetchBelow(ports, roomOf(window), window.windowStartSequence);
    if (page.last) incrementRuntimeMetric('room_replica.backfill_pages');
    // The page may have been stored without the window, and the loop goes on from it all the same.
    window = mergeRoomSyncWindow(window, page.window);
  }
}

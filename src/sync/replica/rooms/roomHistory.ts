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
  /** Whether to fetch further pages. */
  isWanted(): boolean;
  /** Called for each page of missing messages that has arrived. */
  onProgress?(roomId: string): void;
}

/** A room, and the newest message that it is known to have. */
interface Room {
  id: string;
  lastSequence: RoomSequence;
}

interface HistoryPage {
  /** The newest readable message of the page. */
  last: RoomMessage | undefined;
  hasMore: boolean;
  /** Which messages the phone has now, including this page. */
  window: RoomSyncState;
}

/**
 * Fetches a page and stores it. Also stores the window, which describes the messages that are stored
 * (`RoomWindow`), and deletes messages that the service no longer keeps. If the page has an unreadable
 * message, the stored window does not include the page, so that the next sync fetches the page again.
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
  // Only a page with the room's newest message changes what the list of rooms shows. With `before`, this is the
  // page that ends with the newest known message. With `after`, it is the last page.
  const isNewest = from.before ? isAfter(from.before, lastSequence) : !hasMore;
  const next = {
    accountId,
    roomId,
    ...stretchOf(page, from, { lastSequence }),
    serverLastSequence: maxRoomSequence(lastSequence, last?.sequence ?? NONE),
  };
  let storedWindow: RoomSyncState | null = null;
  await store.saveRoomProgress(accountId, roomId, messages, ({ summary, window }) => {
    storedWindow = messages.dropped ? window : mergeRoomSyncWindow(window, next);
    const changed = isNewest && last && withLatestMessage(summary, last);
    return { summary: changed || summary, window: storedWindow };
  });
  incrementRuntimeMetric('room_replica.messages', messages.length);
  return { last, hasMore, window: mergeRoomSyncWindow(storedWindow, next) };
}

const roomOf = ({ roomId, serverLastSequence }: RoomSyncState): Room => ({
  id: roomId,
  lastSequence: serverLastSequence,
});

/** If an open room and the replica need the same page, they share one request. */
const fetchPageBefore = singleFlight(
  (ports: RoomHistoryPorts, room: Room, before: RoomSequence) => fetchPage(ports, room, { before }),
  ({ accountId }, { id }, before) => JSON.stringify([accountId, id, before]),
);

/** Fetches the newest messages of the room, even if older ones are missing. */
export async function fetchNewestMessages(ports: RoomHistoryPorts, room: Room): Promise<void> {
  const stored = await ports.store.getRoomSyncState(ports.accountId, room.id);
  let end = stored?.windowEndSequence ?? NONE;
  while (ports.isWanted()) {
    const isFar = isFarBehind(end, room.lastSequence, PAGE_SIZE);
    const before = incrementRoomSequence(room.lastSequence);
    const { last, hasMore } = await fetchPage(ports, room, isFar ? { before } : { after: end });
    if (!last || !isAfter(last.sequence, end)) return;
    incrementRuntimeMetric('room_replica.pages');
    // After the request for the newest page (`isFar`), the loop goes on, because more messages may have arrived
    // meanwhile.
    if (!isFar && !hasMore) return;
    end = last.sequence;
  }
}

/** Fetches one page of older messages, if the room has any. */
export async function fetchOlderMessages(ports: RoomHistoryPorts, roomId: string): Promise<void> {
  const window = await ports.store.getRoomSyncState(ports.accountId, roomId);
  if (window?.hasOlder) await fetchPageBefore(ports, roomOf(window), window.windowStartSequence);
}

/**
 * Fetches missing messages, from newer to older ones: the whole history, or with `onlyGaps` only until no
 * gap is left between stored messages. `held` describes messages that the caller has, and that may be missing
 * in the stored window.
 */
export async function fetchMissingMessages(
  ports: RoomHistoryPorts,
  roomId: string,
  { onlyGaps = false, held = null }: { onlyGaps?: boolean; held?: RoomWindow | null } = {},
): Promise<void> {
  let window = await ports.store.getRoomSyncState(ports.accountId, roomId);
  if (held) window = mergeRoomSyncWindow(window, held);
  while (window && ports.isWanted() && (onlyGaps ? hasGap(window) : window.hasOlder)) {
    const before = window.windowStartSequence;
    const page = await fetchPageBefore(ports, roomOf(window), before);
    if (page.last) incrementRuntimeMetric('room_replica.backfill_pages');
    ports.onProgress?.(roomId);
    // `window` includes the page even if the stored window leaves it out (see `fetchPage`).
    window = mergeRoomSyncWindow(window, page.window);
    // If the user has deleted the history meanwhile, the window may still begin at the same message. The same
    // request would then be repeated without end.
    if (window.windowStartSequence === before) return;
  }
}

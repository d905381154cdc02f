import type { Room, RoomMessagePage, RoomSequence, RoomStretch, RoomSyncState } from './room';
import {
  compareRoomSequence,
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
} from './roomSequence';

/*
 * Which messages of a room are stored on this device, and which of them are shown.
 *
 *     1 ………………… 100   gap   8,001 ……… 9,900 ………… 10,000
 *     └ older stretch ┘         └ older pages ◀── newest ┘
 *                               └─────── the window ─────┘
 *
 * A _stretch_ is a range of stored messages without a gap. When a room opens, the newest page is fetched
 * first, even if messages are missing between this page and the stretches that are already stored. The
 * _window_ is the newest stretch. Only the window is shown. It grows towards older messages, page by page.
 * When it reaches an older stretch, the two are joined.
 */

/** A stretch that was just stored. `mergeRoomSyncWindow` adds it to the stored ones. */
export type RoomWindow = Omit<RoomSyncState, 'below' | 'needsRepair' | 'updatedAt'> &
  Partial<Pick<RoomSyncState, 'below'>>;

/**
 * Whether a stretch contains messages. For a room without messages, the replica stores a window that ends
 * at "0".
 */
export const holdsMessages = <Stretch extends RoomStretch>(
  stretch: Stretch | null,
): stretch is Stretch => stretch !== null && isAfter(stretch.windowEndSequence, '0');

/** Whether messages are missing between the window and older messages on this device. */
export const hasGap = (window: RoomSyncState | null): boolean =>
  window !== null && window.below.length > 0;

/** What a page was requested for: the first messages after a sequence, or the last ones before it. */
export type PageBound =
  { after: RoomSequence; before?: never } | { before: RoomSequence; after?: never };

/** The stretch that a page fills without a gap. A page without messages gives an empty stretch. */
export function stretchOf(
  { messages, hasMore }: RoomMessagePage,
  { after, before }: PageBound,
  { lastSequence, historyFromSequence: floor = '1' }: Pick<Room, 'lastSequence'> & Partial<Room>,
): RoomStretch {
  const [first, last] = [messages[0]?.sequence, messages.at(-1)?.sequence];
  if (before !== undefined) {
    const isNewest = isAfter(before, lastSequence);
    const end = isNewest ? (last ?? lastSequence) : decrementRoomSequence(before);
    const start = first ?? incrementRoomSequence(end);
    return {
      windowStartSequence: start,
      windowEndSequence: end,
      // If the page has not moved the start, the next request would give the same page again.
      hasOlder: hasMore && isAfter(before, start),
    };
  }
  // A page that begins at the floor has no older messages before it. Its stretch begins with its first message,
  // or at "0" if the page is empty.
  const start = incrementRoomSequence(after);
  const hasOlder = isAfter(start, floor);
  const beginning = first ? maxRoomSequence(first, floor) : '0';
  return {
    windowStartSequence: hasOlder ? start : beginning,
    windowEndSequence: last ?? after,
    hasOlder,
  };
}

const touch = (upper: RoomStretch, lower: RoomStretch): boolean =>
  !isAfter(upper.windowStartSequence, incrementRoomSequence(lower.windowEndSequence));

function joined(upper: RoomStretch, lower: RoomStretch): RoomStretch {
  const order = compareRoomSequence(upper.windowStartSequence, lower.windowStartSequence);
  const { windowStartSequence, hasOlder } = order < 0 ? upper : lower;
  return {
    windowStartSequence,
    windowEndSequence: upper.windowEndSequence,
    hasOlder: order === 0 ? upper.hasOlder && lower.hasOlder : hasOlder,
  };
}

/**
 * Joins the stretches that have no gap between them. Returns the newest first. A stretch without older
 * messages is where the room's history begins, so any stretch before it is outdated and left out.
 */
function joinTouching(stretches: readonly RoomStretch[]): RoomStretch[] {
  const apart: RoomStretch[] = [];
  const inOrder = [...stretches].sort((a, b) =>
    compareRoomSequence(b.windowEndSequence, a.windowEndSequence),
  );
  for (const { windowStartSequence, windowEndSequence, hasOlder } of inOrder) {
    const stretch = { windowStartSequence, windowEndSequence, hasOlder };
    const upper = apart.at(-1);
    if (upper && touch(upper, stretch)) apart[apart.length - 1] = joined(upper, stretch);
    else if (!upper || upper.hasOlder) apart.push(stretch);
  }
  return apart;
}

/** Returns the sync state after the messages of `next` were stored. */
export function mergeRoomSyncWindow(stored: RoomSyncState | null, next: RoomWindow): RoomSyncState {
  const parts = [next, ...(next.below ?? []), ...(stored ? [stored, ...stored.below] : [])];
  const withMessages = parts.filter(({ windowStartSequence }) => isAfter(windowStartSequence, '0'));
  const [window = next, ...below] = joinTouching(withMessages);
  return {
    accountId: next.accountId,
    roomId: next.roomId,
    windowStartSequence: window.windowStartSequence,
    windowEndSequence: window.windowEndSequence,
    hasOlder: window.hasOlder,
    below,
    serverLastSequence: maxRoomSequence(stored?.serverLastSequence ?? '0', next.serverLastSequence),
    needsRepair: false,
    updatedAt: new Date().toISOString(),
  };
}

/** How long a conversation waits for the newest messages before it shows the stored ones. */
export const NEWEST_PATIENCE_MS = 1000;

/**
 * Whether the messages between `stored` and `last` do not fit on one page. If so, the newest page is
 * requested instead of the next one.
 */
export const isFarBehind = (stored: RoomSequence, last: RoomSequence, pageSize: number): boolean =>
  BigInt(last) - BigInt(stored) > BigInt(pageSize);

import type { Room, RoomMessagePage, RoomSequence, RoomStretch, RoomSyncState } from './room';
import {
  compareRoomSequence,
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
} from './roomSequence';

/**
 * Which part of a room's history this device holds, and which part of that is shown.
 *
 *     1 ……… 100          8,001 ……… 9,900 ………… 10,000
 *     └ below ┘   gap    └ older pages ◀── newest ┘
 *     └ held before      └─────── the window ─────┘
 *
 * The newest page is fetched first, even if messages are missing between it and those held before. The window
 * is the stretch without a gap that ends with the newest page. Only the window is shown. It grows downwards,
 * page by page. When it reaches a stretch below it, the two become one.
 */
export type RoomWindow = Omit<RoomSyncState, 'below' | 'needsRepair' | 'updatedAt'> &
  Partial<Pick<RoomSyncState, 'below'>>;

/** False for a room without messages: the replica stores a window that ends at "0" for it. */
export const holdsMessages = <Stretch extends RoomStretch>(
  stretch: Stretch | null,
): stretch is Stretch => stretch !== null && isAfter(stretch.windowEndSequence, '0');

/** Whether messages are missing between the window and older ones that this device holds. */
export const hasGap = (window: RoomSyncState | null): boolean =>
  window !== null && window.below.length > 0;

/** A page has either the oldest messages above a sequence, or the newest ones below it. */
export type PageBound =
  { after: RoomSequence; before?: never } | { before: RoomSequence; after?: never };

/**
 * The part of the history that a page covers completely. A page without messages covers an empty part.
 */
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
 * Joins the stretches that have no gap between them, and gives the newest first. When a stretch has
 * nothing older, all below it are dropped.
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

/** The sync state after `next` has been stored too. */
export function mergeRoomSyncWindow(stored: RoomSyncState | null, next: RoomWindow): RoomSyncState {
  const parts = [next, ...(next.below ?? []), ...(stored ? [stored, ...stored.below] : [])];
  const known = parts.filter(({ windowStartSequence }) => isAfter(windowStartSequence, '0'));
  const [window = next, ...below] = joinTouching(known);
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

/**
 * How long a conversation waits for the newest messages before it shows older ones that this device
 * holds.
 */
export const NEWEST_PATIENCE_MS = 1000;

/**
 * Whether more messages are missing between `held` and the room's last one than fit on a page. Then the
 * newest page is asked for instead of the next one.
 */
export const isFarBehind = (held: RoomSequence, last: RoomSequence, pageSize: number): boolean =>
  BigInt(last) - BigInt(held) > BigInt(pageSize);

import type { Room, RoomMessagePage, RoomSequence, RoomStretch, RoomSyncState } from './room';
import {
  compareRoomSequence,
  decrementRoomSequence,
  incrementRoomSequence,
  isAfterRoomSequence as isAfter,
  maxRoomSequence,
} from './roomSequence';

/**
 * What is held of a room's history, and what of it is shown.
 *
 *     1 ……… 100          8,001 ……… 9,900 ………… 10,000
 *     └ below ┘   gap    └ older pages ◀── newest ┘
 *     └ held before      └─────── the window ─────┘
 *
 * The newest page comes first, also where it does not touch what is held. The window is the stretch
 * that ends with it: it never spans a gap. It grows downwards, page by page, and takes in what lies
 * below as soon as it reaches that. A reader only ever sees one stretch.
 */
export type RoomWindow = Omit<RoomSyncState, 'below' | 'needsRepair' | 'updatedAt'> &
  Partial<Pick<RoomSyncState, 'below'>>;

/** The replica writes a window that ends at "0" for a room without messages. */
export const holdsMessages = <Stretch extends RoomStretch>(
  stretch: Stretch | null,
): stretch is Stretch => stretch !== null && isAfter(stretch.windowEndSequence, '0');

/** Whether messages are missing below the window that were not the room's first ones here. */
export const hasGap = (window: RoomSyncState | null): boolean =>
  window !== null && window.below.length > 0;

/** Either the oldest messages above a sequence are asked for, or the newest below one. */
export type PageBound =
  { after: RoomSequence; before?: never } | { before: RoomSequence; after?: never };

/** The part of the history of which a page tells everything. Without messages it has no length. */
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
      // A page that leads no further would only be asked for again.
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

/** Gives the newest first, and none below one that says that nothing is older. */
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

/** What is held once `next` is stored too. */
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

/** For so long a person would rather see nothing than messages that are far from the newest. */
export const NEWEST_PATIENCE_MS = 1000;

/**
 * Whether one page cannot lead from `held` to the room's last message. Then the newest page is asked
 * for, and not the next one.
 */
export const isFarBehind = (held: RoomSequence, last: RoomSequence, pageSize: number): boolean =>
  BigInt(last) - BigInt(held) > BigInt(pageSize);

/*
 * Checks `mergeRoomSyncWindow` with number triples that `windowOf` turns into windows. The
 * expected triple passes through the same helper, and `toMatchObject` leaves `needsRepair` and
 * `updatedAt` uncompared.
 */
import { expect, test } from 'vitest';
import { mergeRoomSyncWindow } from './roomSyncWindow';

type Ends = [start: number, end: number, hasOlder: boolean];

const windowOf = ([start, end, hasOlder]: Ends) => ({
  ...{ accountId: 'a', roomId: 'r', hasOlder },
  windowStartSequence: String(start),
  windowEndSequence: String(end),
  serverLastSequence: String(end),
});

// Touching is enough to merge: a window ending at 9 takes one starting at 10, but not one starting
// at 11, because 10 is then missing.
test.each<[string, Ends, Ends, Ends]>([
  ['an empty one is replaced', [0, 0, false], [60, 70, true], [60, 70, true]],
  ['one within it changes nothing', [10, 90, false], [60, 70, true], [10, 90, false]],
  ['it grows upwards', [1, 9, false], [10, 12, true], [1, 12, false]],
  ['it grows downwards', [51, 100, true], [1, 50, false], [1, 100, false]],
  ['a gap above keeps it', [1, 9, false], [11, 12, true], [1, 9, false]],
  ['a gap below keeps it', [52, 100, true], [1, 50, false], [52, 100, true]],
])('a stored window: %s', (_, stored, next, merged) => {
  const held = { ...windowOf(stored), needsRepair: false, updatedAt: '' };
  expect(mergeRoomSyncWindow(held, windowOf(next))).toMatchObject(windowOf(merged));
});

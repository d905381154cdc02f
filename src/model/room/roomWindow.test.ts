import { expect, test } from 'vitest';
import { mergeRoomSyncWindow } from './roomWindow';

type Ends = [start: number, end: number, hasOlder: boolean];

const stretchOf = ([start, end, hasOlder]: Ends) => ({
  windowStartSequence: String(start),
  windowEndSequence: String(end),
  hasOlder,
});
const windowOf = (top: Ends, ...below: Ends[]) => ({
  accountId: 'a',
  roomId: 'r',
  serverLastSequence: String(top[1]),
  ...stretchOf(top),
  below: below.map(stretchOf),
});

test.each<[string, Ends[], Ends, Ends[]]>([
  ['an empty one is replaced by a page', [[0, 0, false]], [60, 70, true], [[60, 70, true]]],
  ['a page within it changes nothing', [[10, 90, false]], [60, 70, true], [[10, 90, false]]],
  ['it grows upwards by a page', [[1, 9, false]], [10, 12, true], [[1, 12, false]]],
  ['it grows downwards by a page', [[51, 100, true]], [1, 50, false], [[1, 100, false]]],
  [
    'a page above a gap begins a new one',
    [[1, 9, false]],
    [11, 12, true],
    [
      [11, 12, true],
      [1, 9, false],
    ],
  ],
  [
    'a page below a gap is kept apart from it',
    [[52, 100, true]],
    [1, 50, false],
    [
      [52, 100, true],
      [1, 50, false],
    ],
  ],
  [
    'a page that closes the gap joins all three',
    [
      [61, 99, true],
      [1, 40, false],
    ],
    [41, 60, true],
    [[1, 99, false]],
  ],
  [
    'after a page with the first message, older stretches are dropped',
    [
      [61, 99, true],
      [1, 9, true],
    ],
    [41, 60, false],
    [[41, 99, false]],
  ],
  [
    'after an empty page, nothing older is expected',
    [
      [61, 99, true],
      [1, 9, true],
    ],
    [61, 60, false],
    [[61, 99, false]],
  ],
  [
    'an empty page before the first message ends it too',
    [[1, 9, true]],
    [1, 0, false],
    [[1, 9, false]],
  ],
])('a stored window: %s', (_, [top = [0, 0, false], ...below], next, merged) => {
  const held = { ...windowOf(top, ...below), needsRepair: false, updatedAt: '' };
  const [first = next, ...rest] = merged;
  const { serverLastSequence: __, ...expected } = windowOf(first, ...rest);
  expect(mergeRoomSyncWindow(held, windowOf(next))).toMatchObject(expected);
});

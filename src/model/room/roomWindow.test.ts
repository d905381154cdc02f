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
  ['an empty one is replaced', [[0, 0, false]], [60, 70, true], [[60, 70, true]]],
  ['one within it changes nothing', [[10, 90, false]], [60, 70, true], [[10, 90, false]]],
  ['it grows upwards', [[1, 9, false]], [10, 12, true], [[1, 12, false]]],
  ['it grows downwards', [[51, 100, true]], [1, 50, false], [[1, 100, false]]],
  [
    'above a gap a new one begins',
    [[1, 9, false]],
    [11, 12, true],
    [
      [11, 12, true],
      [1, 9, false],
    ],
  ],
  [
    'below a gap it stays',
    [[52, 100, true]],
    [1, 50, false],
    [
      [52, 100, true],
      [1, 50, false],
    ],
  ],
  [
    'the last page joins all three',
    [
      [61, 99, true],
      [1, 40, false],
    ],
    [41, 60, true],
    [[1, 99, false]],
  ],
  [
    'nothing lies below the first message',
    [
      [61, 99, true],
      [1, 9, true],
    ],
    [41, 60, false],
    [[41, 99, false]],
  ],
  [
    'a page without messages ends it',
    [
      [61, 99, true],
      [1, 9, true],
    ],
    [61, 60, false],
    [[61, 99, false]],
  ],
  ['nor before the very first', [[1, 9, true]], [1, 0, false], [[1, 9, false]]],
])('a stored window: %s', (_, [top = [0, 0, false], ...below], next, merged) => {
  const held = { ...windowOf(top, ...below), needsRepair: false, updatedAt: '' };
  const [first = next, ...rest] = merged;
  const { serverLastSequence: __, ...expected } = windowOf(first, ...rest);
  expect(mergeRoomSyncWindow(held, windowOf(next))).toMatchObject(expected);
});

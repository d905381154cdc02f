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
  ['a page replaces an empty window', [[0, 0, false]], [60, 70, true], [[60, 70, true]]],
  [
    'a page inside the window changes nothing',
    [[10, 90, false]],
    [60, 70, true],
    [[10, 90, false]],
  ],
  [
    'the window grows by a page of newer messages',
    [[1, 9, false]],
    [10, 12, true],
    [[1, 12, false]],
  ],
  [
    'the window grows by a page of older messages',
    [[51, 100, true]],
    [1, 50, false],
    [[1, 100, false]],
  ],
  [
    'a newer page after a gap begins a new window',
    [[1, 9, false]],
    [11, 12, true],
    [
      [11, 12, true],
      [1, 9, false],
    ],
  ],
  [
    'an older page before a gap is stored as a separate stretch',
    [[52, 100, true]],
    [1, 50, false],
    [
      [52, 100, true],
      [1, 50, false],
    ],
  ],
  [
    'a page that fills the gap joins both stretches',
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
    'an empty page before the first message means that nothing older exists',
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

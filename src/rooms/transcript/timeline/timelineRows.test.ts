/*
 * Checks the arithmetic behind the drawn rows: estimated heights, the span of rows in a stretch of
 * the list or at its end, and the single correction of the estimates. Rows of 100 px keep the
 * expected spans easy to work out by hand.
 */
import { expect, test } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import { estimateRoomMessageHeight, RowHeights, rowsFromEnd, rowsWithin } from './timelineRows';

// The middle case is 70 + 24 * 10 lines + 180 for the file = 490. The others meet the limits of 90
// and 1800.
test.each([
  [0, 0, 90],
  [380, 1, 490],
  [10_000, 10, 1800],
])('a message with %i characters and %i files is estimated at %i px', (length, files, height) => {
  const message = { text: 'x'.repeat(length), attachments: Array(files) } as unknown as RoomMessage;
  expect(estimateRoomMessageHeight(message)).toBe(height);
});

// A row that only touches the stretch is left out: 100 to 200 gives row 1 alone. Stretches outside
// the list still give its first or last row.
test.each([
  [
    { top: 0, bottom: 250 },
    { from: 0, to: 3 },
  ],
  [
    { top: 100, bottom: 200 },
    { from: 1, to: 2 },
  ],
  [
    { top: 199, bottom: 201 },
    { from: 1, to: 3 },
  ],
  [
    { top: -500, bottom: -300 },
    { from: 0, to: 1 },
  ],
  [
    { top: 5000, bottom: 6000 },
    { from: 9, to: 10 },
  ],
])('of ten rows of 100 px, those between %j are the rows %j', (stretch, span) => {
  expect(rowsWithin(() => 100, 10, stretch)).toEqual(span);
});

test('the last rows fill the wanted height, if there are enough', () => {
  expect(rowsFromEnd(() => 100, 10, 250)).toEqual({ from: 7, to: 10 });
  expect(rowsFromEnd(() => 100, 2, 250)).toEqual({ from: 0, to: 2 });
});

// Rows "a" and "b" were estimated at 180 px together and measured 90, so the factor is 0.5 and "d"
// gets 45. Measuring "c" later does not change it.
test('the heights of rows that were never drawn are estimated from the first drawn ones', () => {
  const row = (id: string) => ({ id, text: '', attachments: [] }) as unknown as RoomMessage;
  const heights = new RowHeights();
  expect(heights.of(row('a'))).toBe(90);
  heights.measure(row('a'), 60);
  heights.measure(row('b'), 30);
  heights.correctEstimates();
  heights.measure(row('c'), 500);
  expect(['a', 'c', 'd'].map((id) => heights.of(row(id)))).toEqual([60, 500, 45]);
});

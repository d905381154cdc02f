/*
 * Checks how `roomTail.ts` joins a shown list with the newest page, a single message or an older
 * page. Messages are built from bare numbers and turned back into numbers for comparison, so each
 * case reads as a list of sequences.
 */
import { expect, test } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import { withMessage, withNewestPage, withOlderPage } from './roomTail';

const says = (number: number) => ({ id: `m${number}`, sequence: `${number}` }) as RoomMessage;
/**
 * The tail defaults to the last number, meaning a list without gaps. A smaller tail marks the
 * messages after it as lying beyond a gap.
 */
const shownOf = (numbers: number[], tail = numbers.at(-1)) => ({
  messages: numbers.map(says),
  hasOlder: true,
  tail: tail === undefined ? null : String(tail),
});
const numbersOf = (list: { messages: RoomMessage[] } | null) =>
  list?.messages.map(({ sequence }) => Number(sequence)) ?? null;

// The page starts at 8, so only a tail of 7 or more continues into it. In the last case 7 is shown
// but the tail is 2, so 3 to 6 may be missing and the page replaces the list.
test.each<[string, ReturnType<typeof shownOf>, boolean, number[] | null]>([
  ['continues the list', shownOf([6, 7]), false, [6, 7, 8, 9]],
  ['replaces a list that ends before it', shownOf([1, 2]), false, [8, 9]],
  ['does not replace the list of a person who has scrolled up', shownOf([1, 2]), true, null],
  ["does not continue the person's own message beyond a gap", shownOf([1, 2, 7], 2), false, [8, 9]],
])('the newest page %s', (_, shown, isReadingOlder, expected) => {
  const page = { messages: [8, 9].map(says), hasMore: true, through: '9' };
  expect(numbersOf(withNewestPage(shown, page, isReadingOlder))).toEqual(expected);
});

test.each([
  ['the next one extends the tail', 10, [8, 9, 10], '10'],
  ['one beyond a gap does not', 12, [8, 9, 12], '9'],
  ['a much older one is not added', 3, [8, 9], '9'],
])('a single message: %s', (_, number, numbers, tail) => {
  const list = withMessage(shownOf([8, 9]), says(number));
  expect([numbersOf(list), list.tail]).toEqual([numbers, tail]);
});

// The request was made while the list began at 8. A list that now begins at 58 must not receive 6
// and 7.
test('an older page is not added to a list that was replaced meanwhile', () => {
  const page = { messages: [6, 7].map(says), hasMore: false };
  expect(numbersOf(withOlderPage(shownOf([8, 9]), '8', page))).toEqual([6, 7, 8, 9]);
  expect(withOlderPage(shownOf([58, 59]), '8', page)).toBeNull();
});

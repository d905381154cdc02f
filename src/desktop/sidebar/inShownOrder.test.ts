import { expect, test } from 'vitest';
import { inShownOrder } from './inShownOrder';

/** The text lists the ids of the rows. An asterisk marks a pinned row. */
const rowsOf = (text: string) =>
  text.split(' ').map((word) => ({ id: word.replace('*', ''), isPinned: word.startsWith('*') }));

test.each([
  ['somebody has written in c', '*p c a b', '*p a b c'],
  ['d is new', '*p d c a b', '*p d a b c'],
  ['d is new, and the last one', '*p c a b d', '*p a b c d'],
  ['a is gone', '*p c b', '*p b c'],
  ['c is pinned', '*c *p b a', '*c *p a b'],
  ['p is no longer pinned', 'c p a b', 'a p b c'],
])('of the rows "*p a b c", if %s', (_, sorted, expected) => {
  const [rows, shown] = [rowsOf(sorted), rowsOf('*p a b c')];
  const ordered = inShownOrder(
    rows,
    shown,
    ({ id }) => id,
    ({ isPinned }) => isPinned,
  );
  expect(ordered).toEqual(rowsOf(expected));
});

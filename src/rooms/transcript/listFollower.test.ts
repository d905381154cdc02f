/*
 * Checks when the follower scrolls to the end, reports that the reader has left it, or asks for
 * older messages. Each test starts with a list at its end, feeds in positions and sizes as plain
 * numbers, and counts the calls to the mocked ports. The distance from the end is the content
 * height less the view height and the offset.
 */
import { expect, test, vi } from 'vitest';
import { createListFollower } from './listFollower';

/** A list of 3000 px in a view of 600, at its end. */
function atTheEnd({ active = true } = {}) {
  const ports = {
    ...{ scrollToEnd: vi.fn(), loadOlder: vi.fn(), onFollowing: vi.fn() },
    isActive: () => active,
  };
  const follower = createListFollower(ports);
  const scroll = (offset: number, contentHeight = 3000) =>
    follower.scrolled({ offset, viewHeight: 600, contentHeight });
  // 3000 less the view's 600 is 2400, so the distance from the end is 0.
  scroll(2400);
  return { ...ports, follower, scroll };
}

// The limit lies between 119 and 120 px. Below it, the arrival and the resize each scroll once,
// and the argument equals what `isActive` returns.
test.each([
  [119, true, [[true], [true]]],
  [119, false, [[false], [false]]],
  [120, true, []],
])('%i px up, seen: %s; a new message scrolls %j', (up, active, scrolls) => {
  const { follower, scroll, scrollToEnd } = atTheEnd({ active });
  scroll(2400 - up);
  follower.newerArrived();
  follower.contentResized(3050);
  expect(scrollToEnd.mock.calls).toEqual(scrolls);
});

// At 2500 of 3900 the end is 800 px away, and at 2450 of 3850 it still is, so that step isn't
// taken for scrolling up.
test('on the way past a tall message the list still follows, until the reader scrolls up', () => {
  const { follower, scroll, scrollToEnd } = atTheEnd();
  follower.newerArrived();
  follower.contentResized(3900);
  scroll(2500, 3900);
  // A row above has turned out lower than was guessed.
  scroll(2450, 3850);
  scrollToEnd.mockClear();
  follower.newerArrived();
  expect(scrollToEnd).toHaveBeenCalledOnce();

  // Here the height stays at 3850 while the offset falls by 10, which means that the reader has
  // moved. Neither the new message nor the smaller view scrolls any more.
  scroll(2440, 3850);
  follower.newerArrived();
  follower.viewResized(300);
  expect(scrollToEnd).toHaveBeenCalledOnce();
});

test.each(['before', 'after'])(
  'rows above turn out lower and those below taller, and the new height is told %s the scroll',
  (order) => {
    // The offset falls by 500 and the height by 300, which leaves the end 200 px away. The next
    // resize must still scroll.
    const { follower, scroll, scrollToEnd } = atTheEnd();
    if (order === 'before') follower.contentResized(2700);
    scroll(1900, 2700);
    scrollToEnd.mockClear();
    follower.contentResized(order === 'before' ? 2750 : 2700);
    expect(scrollToEnd).toHaveBeenCalledOnce();
  },
);

test('only a keyboard that comes pulls back a reader who has begun to scroll, however slowly', () => {
  const { follower, scroll, scrollToEnd } = atTheEnd();
  // Thirty steps of a third of a pixel add up to 10 px, though no single step is as large as one.
  for (let step = 1; step <= 30; step++) scroll(2400 - step / 3);
  follower.contentResized(3020);
  follower.viewResized(610);
  expect(scrollToEnd).not.toHaveBeenCalled();
  follower.viewResized(300);
  expect(scrollToEnd.mock.calls).toEqual([[false]]);
});

// Three positions away from the end give a single report, as only a change is told.
test('it tells when the reader leaves the newest end, and when they are back', () => {
  const { follower, scroll, onFollowing } = atTheEnd();
  for (const offset of [2300, 2000, 1000]) scroll(offset);
  follower.newerArrived();
  expect(onFollowing.mock.calls).toEqual([[false]]);
  follower.toLatest(true);
  scroll(2400);
  expect(onFollowing.mock.calls).toEqual([[false], [true]]);
});

test('a list that has been emptied follows again', () => {
  const { follower, scroll, scrollToEnd } = atTheEnd();
  scroll(1000);
  // 80 px fit into the view of 600, which ends the reader's stay at 1000. Growing to 900 then
  // scrolls once.
  follower.contentResized(80);
  scrollToEnd.mockClear();
  follower.contentResized(900);
  expect(scrollToEnd).toHaveBeenCalledOnce();
});

test('older messages are asked for once on each arrival at the top, and never by a short list', () => {
  const { follower, scroll, loadOlder } = atTheEnd();
  // These four positions count as one arrival. After `olderArrived`, being at the top of the
  // taller list counts as a new one.
  for (const offset of [121, 120, 60, 0]) scroll(offset);
  expect(loadOlder).toHaveBeenCalledTimes(1);
  follower.olderArrived();
  scroll(0, 6000);
  expect(loadOlder).toHaveBeenCalledTimes(2);

  // With 700 px in a view of 600 the list can move by just 100, so its top is also close to its
  // end.
  const short = atTheEnd();
  short.scroll(100, 700);
  short.scroll(0, 700);
  expect(short.loadOlder).not.toHaveBeenCalled();
});

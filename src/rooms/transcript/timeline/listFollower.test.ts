/*
 * Checks when the list follower scrolls, using a simulated list instead of a drawn one. `atTheEnd`
 * keeps the distance from the end and the view height; its helpers change these and then report
 * the new position to the follower, while `toEnd` sets the distance back to 0. Timers are faked,
 * so messages added without advancing them arrive at the same instant.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createListFollower } from './listFollower';

const VIEW = 600;
/** After this time without scrolling, the list counts as at rest. */
const RESTED_MS = 200;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A list in a view of 600 px, scrolled to its end. */
function atTheEnd({ active = true } = {}) {
  const ports = { toEnd: vi.fn(), onFollowing: vi.fn(), isActive: () => active };
  const follower = createListFollower(ports);
  let fromEnd = 0;
  let viewHeight = VIEW;
  ports.toEnd.mockImplementation(() => {
    fromEnd = 0;
  });
  const position = () => ({ fromEnd, fromStart: 3000, viewHeight });
  // This first position makes the follower report `true`, so the `onFollowing` calls checked below
  // begin with `[true]`.
  follower.onResize(position(), false);
  // Takes the recorded calls out of the mock, so each check sees only the scrolls since the
  // previous one.
  const animations = () => ports.toEnd.mock.calls.splice(0).map(([{ animated }]) => animated);
  return {
    follower,
    animations,
    onFollowing: ports.onFollowing,
    /** The reader scrolls up, in one step. */
    scrollUp(by: number) {
      fromEnd += by;
      follower.onScroll(position(), true);
    },
    /** The content grows at its end: by a new message, or else by an old one that gets higher. */
    grow(by: number, isNews = true) {
      fromEnd += by;
      follower.onResize(position(), isNews);
    },
    resizeView(height: number) {
      fromEnd += viewHeight - height;
      viewHeight = height;
      follower.onResize(position(), false);
    },
    rest: () => vi.advanceTimersByTime(RESTED_MS),
  };
}

test.each([
  [119, true, [true]],
  [119, false, [false]],
  [120, true, []],
])(
  'a new message scrolls a list that is %i px from its end (visible: %s) with the animations %j',
  (up, active, animations) => {
    const list = atTheEnd({ active });
    list.scrollUp(up);
    list.rest();
    list.grow(50);
    expect(list.animations()).toEqual(animations);
  },
);

test('new messages scroll the list only after the reader has stopped scrolling, near the end', () => {
  const list = atTheEnd();
  list.follower.onWheelOrKey();
  // No time passes in the loop, so the motion does not end. After the second step the distance is
  // 166 px and the place is "away".
  for (let step = 0; step < 10; step++) {
    list.grow(80);
    list.scrollUp(3);
  }
  expect(list.animations()).toEqual([]);

  const slow = atTheEnd();
  slow.scrollUp(30);
  slow.grow(300);
  // The motion ends after 160 ms with the place still "near". The missed message is less than 600
  // ms old, so the list jumps.
  slow.rest();
  expect(slow.animations()).toEqual([false]);
});

test('messages that arrive during a tap scroll the list when the finger is lifted', () => {
  const list = atTheEnd();
  list.follower.onTouch(true);
  list.grow(900);
  expect(list.animations()).toEqual([]);
  list.follower.onTouch(false);
  expect(list.animations()).toHaveLength(1);
});

test('the list does not scroll while text is selected, nor afterwards if the end is far away by then', () => {
  const list = atTheEnd();
  list.follower.onSelect(true);
  list.grow(100);
  list.follower.onSelect(false);
  expect(list.animations()).toHaveLength(1);
  list.follower.onSelect(true);
  list.grow(100);
  // The distance is now 200 px, which during a selection counts as "away", so ending the selection
  // scrolls nothing.
  list.grow(100);
  list.follower.onSelect(false);
  list.grow(100);
  expect(list.animations()).toEqual([]);
  expect(list.onFollowing.mock.calls).toEqual([[true], [false]]);
});

test('scrolling is animated only to the first of many messages, and only over a short distance', () => {
  const list = atTheEnd();
  for (const height of [100, 100, 100]) list.grow(height);
  list.rest();
  list.grow(100);
  vi.advanceTimersByTime(1000);
  // Glides after the pause of 1000 ms. The change of height that follows repeats this choice,
  // hence the second `true` in a row.
  list.grow(100);
  // The message's picture has loaded.
  list.grow(200, false);
  vi.advanceTimersByTime(1000);
  // 1800 px is not below two view heights (1200 px), so the list jumps despite the pause.
  list.grow(3 * VIEW);
  expect(list.animations()).toEqual([true, false, false, false, true, true, false]);
});

test('a reader near the end is scrolled back when the keyboard opens, but not by other changes of size', () => {
  const list = atTheEnd();
  list.scrollUp(20);
  list.rest();
  list.resizeView(VIEW + 10);
  list.grow(20, false);
  expect(list.animations()).toEqual([]);
  // The distance grows from 30 to 340 px, but the place before the change, "near", decides.
  list.resizeView(300);
  expect(list.animations()).toEqual([false]);
});

test('starting to write scrolls to the end, and `onFollowing` is called for each change', () => {
  const list = atTheEnd();
  list.scrollUp(500);
  list.grow(100);
  list.follower.toLatest({ animated: true });
  expect(list.animations()).toEqual([true]);
  expect(list.onFollowing.mock.calls).toEqual([[true], [false], [true]]);
});

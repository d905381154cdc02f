import { expect, test } from 'vitest';
import { createImageBackdropTap, isImageBackdrop } from './imageBackdrop';

test.each([
  [200, 50, 1000, true],
  [200, 400, 1000, true],
  [200, 200, 1000, false],
  [0, 100, 1000, false],
  [200, 401, 1000, false],
  [200, 50, 0, false],
])('(%i, %i) beside a picture %i wide: %s', (x, y, width, expected) => {
  const box = { width: 400, height: 400 };
  expect(isImageBackdrop({ x, y }, box, { width, height: 500 })).toBe(expected);
});

type Tap = ReturnType<typeof createImageBackdropTap>;
const at = (pageX: number) => ({ pageX, pageY: 0 });

test.each<[string, boolean, (tap: Tap) => unknown, Parameters<Tap['end']>]>([
  ['a quick press', true, (tap) => tap.move(at(8), 1), [at(8), 0, true, 350]],
  ['a long press', false, () => {}, [at(0), 0, true, 351]],
  ['a drag that returns', false, (tap) => tap.move(at(9), 1), [at(0), 0, true, 10]],
  ['a second finger', false, (tap) => tap.start(at(0), 1, true, 5), [at(0), 0, true, 10]],
  ['a press that ends on the picture', false, () => {}, [at(0), 0, false, 10]],
  ['a cancelled press', false, (tap) => tap.cancel(), [at(0), 0, true, 10]],
])('%s is a tap: %s', (_, expected, meanwhile, end) => {
  const tap = createImageBackdropTap();
  tap.start(at(0), 1, true, 0);
  meanwhile(tap);
  expect([tap.end(...end), tap.end(...end)]).toEqual([expected, false]);
});

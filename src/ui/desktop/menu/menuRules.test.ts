import { expect, test } from 'vitest';
import { contextMenuPosition, desktopListMenuPosition, nextMenuIndex } from './menuRules';

const viewport = { width: 1000, height: 800 };

test.each([
  ['below', { x: 500, y: 100 }, 300, { left: 320, top: 124 }],
  ['above where it does not fit below', { x: 500, y: 600 }, 300, { left: 320, top: 296 }],
  ['inside the left edge', { x: 100, y: 100 }, 300, { left: 8, top: 124 }],
  [
    'from the top when it is taller than the window',
    { x: 500, y: 100 },
    900,
    { left: 320, top: 8 },
  ],
])('a list menu opens %s', (_, corner, height, expected) => {
  const anchor = { ...corner, width: 20, height: 20 };
  expect(desktopListMenuPosition(anchor, viewport, { width: 200, height })).toEqual(expected);
});

test('a context menu is shifted into the window', () => {
  const menu = { width: 240, height: 200 };
  expect(contextMenuPosition({ x: 990, y: 790 }, viewport, menu)).toEqual({ left: 752, top: 592 });
  expect(contextMenuPosition({ x: 2, y: 3 }, viewport, menu)).toEqual({ left: 8, top: 8 });
});

test.each([
  ['ArrowDown', -1, 0],
  ['ArrowDown', 2, 0],
  ['ArrowUp', -1, 2],
  ['ArrowUp', 0, 2],
  ['ArrowUp', 2, 1],
  ['Home', 2, 0],
  ['End', 0, 2],
  ['a', 0, null],
])('%s moves the focus from item %i of three to item %s', (key, current, next) => {
  expect(nextMenuIndex(key, current, 3)).toBe(next);
});

test('in a text field only the arrow keys move the focus to the items', () => {
  const lead = (key: string) => nextMenuIndex(key, -1, 3, true);
  expect([lead('ArrowDown'), lead('ArrowUp'), lead('Home'), lead('End')]).toEqual([
    0,
    2,
    null,
    null,
  ]);
});

test('in a menu without enabled items no key moves the focus', () => {
  expect(nextMenuIndex('ArrowDown', -1, 0)).toBeNull();
});

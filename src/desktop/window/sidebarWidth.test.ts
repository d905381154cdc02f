import { expect, test } from 'vitest';
import { getCompactDesktopSidebarWidth, getDesktopSidebarWidth } from './sidebarWidth';

test.each([
  [1199, null, 220],
  [1439, null, 280],
  [1599, null, 300],
  [1600, null, 320],
  [850, 300, 290],
  [700, 300, 220],
  [1000, 400, 320],
  [1000, 100, 220],
  [1280, Number.NaN, 280],
])('in a window of %i px a wanted width of %s gives %i', (windowWidth, preferred, width) => {
  expect(getDesktopSidebarWidth(windowWidth, preferred)).toBe(width);
});

test('a sidebar that opens above the content is never wider than the space beside the rail', () => {
  expect([799, 300, 60].map(getCompactDesktopSidebarWidth)).toEqual([320, 220, 0]);
});

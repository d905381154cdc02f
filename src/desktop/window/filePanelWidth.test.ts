/*
 * Pins the limits and the resulting widths as plain numbers, without rendering the hook.
 */
import { expect, test } from 'vitest';
import { clampFilePanelWidth, getFilePanelWidthBounds } from './filePanelWidth';

test.each([
  [300, 240, 240, 240],
  [600, 240, 280, 240],
  [800, 240, 480, 320],
  [1000, 240, 650, 400],
  [1200, 264, 780, 480],
  [2000, 280, 1440, 800],
  [0, 264, 780, 480],
])(
  'of %i px the file panel takes %i to %i px, and %i px by default',
  (available, min, max, byDefault) => {
    expect(getFilePanelWidthBounds(available)).toEqual({ min, max });
    expect(clampFilePanelWidth(null, available)).toBe(byDefault);
  },
);

// A wish of -1 counts as none, so two fifths of 1200 apply. At 800 px the conversation keeps 320,
// which cuts 700 to 480.
test.each([
  [100, 1200, 264],
  [5000, 1200, 780],
  [-1, 1200, 480],
  [500.5, 1200, 501],
  [700, 800, 480],
])('a wanted width of %d px in %i px gives %i px', (wanted, available, width) => {
  expect(clampFilePanelWidth(wanted, available)).toBe(width);
});

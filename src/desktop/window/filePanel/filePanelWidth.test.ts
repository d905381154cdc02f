/*
 * Checks the limits for the files' width, and how a wanted or missing width is fitted into them.
 */
import { expect, test } from 'vitest';
import { clampFilePanelWidth, getFilePanelWidthBounds } from './filePanelWidth';

// At 300 px the conversation's least width of 320 leaves nothing over, so the maximum is raised to
// the minimum of 240.
test.each([
  [300, 240, 240, 240],
  [600, 240, 280, 240],
  [800, 240, 480, 320],
  [1000, 240, 650, 400],
  [1200, 264, 780, 480],
  [2000, 280, 1440, 800],
  [0, 264, 780, 480],
])('of %i px the files take %i to %i, and %i unasked', (available, min, max, unasked) => {
  expect(getFilePanelWidthBounds(available)).toEqual({ min, max });
  expect(clampFilePanelWidth(null, available)).toBe(unasked);
});

test.each([
  [100, 1200, 264],
  [5000, 1200, 780],
  [-1, 1200, 480],
  [500.5, 1200, 501],
  [700, 800, 480],
])('%d px wanted of %i become %i', (wanted, available, width) => {
  expect(clampFilePanelWidth(wanted, available)).toBe(width);
});

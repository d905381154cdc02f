/*
 * Tests which lists from a route make a gallery, and which page a scroll offset shows.
 */
import { expect, test } from 'vitest';
import { imagePageIndex, parseImageGallery } from './imageGalleryPaths';

test.each([
  ['["/b.png","/a.png","/b.png"]', ['b.png', 'a.png']],
  ['["/a.png","/a.png"]', []],
  ['["/b.png","/c.png"]', []],
  ['["/a.png","/b.png","https://example.com/c.png"]', []],
  ['["/a.png","/b.png",1]', []],
  ['{"0":"/a.png"}', []],
  ['["/a.png",', []],
])('the gallery %s around /a.png holds %j', (json, names) => {
  expect(parseImageGallery(json, '/a.png').map(({ name }) => name)).toEqual(names);
});

// The page changes halfway: 149 / 100 rounds to 1, and 150 / 100 to 2. Offsets beyond the pages
// are clamped, and an unusable offset or width gives page 0.
test.each([
  [149, 100, 1],
  [150, 100, 2],
  [-50, 100, 0],
  [1000, 100, 2],
  [Number.NaN, 100, 0],
  [150, 0, 0],
])('scrolled to %d, three pages of width %d show page %d', (offset, width, page) => {
  expect(imagePageIndex(offset, width, 3)).toBe(page);
});

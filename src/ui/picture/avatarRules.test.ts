/*
 * Checks the pure avatar rules with fixed inputs and results: colour, initial, picture address,
 * crop steps and corner radius.
 */
import { expect, test } from 'vitest';
import {
  avatarBorderRadius,
  avatarInitial,
  buildSquareAvatarActions,
  resolveProfileAvatarUrl,
  stableAvatarColor,
} from './avatarRules';

// A change to the hash or to the order of the palette fails here. "A" has the code 65, and 65 % 7
// = 2 picks the third colour. Ten times "z" overflows 32 bits.
test.each([
  ['', '#2563EB'],
  ['A', '#DB2777'],
  ['abc', '#0891B2'],
  ['z'.repeat(10), '#DB2777'],
  ['😀', '#7C3AED'],
])('the colour of %j is %s', (text, color) => {
  expect(stableAvatarColor(text)).toBe(color);
});

test('the initial of a blank name is a question mark', () => {
  expect([' ada', '小明', '🦊 Fox', '   '].map(avatarInitial)).toEqual(['A', '小', '🦊', '?']);
});

// The version 0 adds no `v` parameter, and an address that already has a query gets `&` instead of
// `?`.
test.each([
  ['/avatars/a.png', 'https://x.example/api/', 3, 'https://x.example/api/avatars/a.png?v=3'],
  [
    'HTTPS://cdn.example/a.png?s=1',
    'https://x.example',
    'a b',
    'HTTPS://cdn.example/a.png?s=1&v=a%20b',
  ],
  ['a.png', 'https://x.example', 0, 'https://x.example/a.png'],
])('the picture %s is loaded from its full address', (url, base, version, expected) => {
  expect(resolveProfileAvatarUrl(url, base, version)).toBe(expected);
});

// For 3000 by 2000, the crop starts at (3000 - 2000) / 2 = 500. For 1025, the offset of 0.5 is
// rounded down, and a side of exactly 1024 needs no resize.
test.each([
  [3000, 2000, [{ originX: 500, originY: 0, width: 2000, height: 2000 }, 1024]],
  [800, 600, [{ originX: 100, originY: 0, width: 600, height: 600 }]],
  [1024, 1025, [{ originX: 0, originY: 0, width: 1024, height: 1024 }]],
  [0, 500, []],
])('a picture of %i by %i becomes a square that is small enough', (width, height, [crop, side]) => {
  expect(buildSquareAvatarActions(width, height)).toEqual([
    ...(crop ? [{ crop }] : []),
    ...(side ? [{ resize: { width: side, height: side } }] : []),
  ]);
});

test('the corners of an avatar are rounder the larger it is, and those of a tile are square', () => {
  expect([
    avatarBorderRadius(38),
    avatarBorderRadius(44),
    avatarBorderRadius(34, 'group-tile'),
  ]).toEqual([7, 8, 0]);
});

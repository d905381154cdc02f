/*
 * Checks how a link's fragment and the scroll position each lead to a section.
 */
import { expect, test } from 'vitest';
import { DOC_ITEMS, sectionAt, sectionOfFragment } from '@/web/guide/sections';

// `constructor` would find an inherited member if the names were looked up in a plain object.
test.each([
  ['files', 'files'],
  ['manual-install', 'cli-install'],
  ['ai-setup', 'codex'],
  ['elsewhere', undefined],
  ['constructor', undefined],
  ['', undefined],
])('the fragment "%s" opens %s', (fragment, section) => {
  expect(sectionOfFragment(fragment)).toBe(section);
});

test('the section being read is the last one that begins above the reading line', () => {
  // Places the sections 500 apart. At 399 the second begins at 101, still below the line at 100;
  // at 400 it is exactly on the line and counts.
  const scrolledBy = (distance: number) =>
    sectionAt(100, (key) => DOC_ITEMS.findIndex((item) => item.key === key) * 500 - distance);
  expect([0, 399, 400, 1e6].map((distance) => scrolledBy(distance))).toEqual([
    'desktop-install',
    'desktop-install',
    'cli-install',
    'customer-support',
  ]);
});

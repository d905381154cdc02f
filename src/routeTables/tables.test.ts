/*
 * Guards what the types of the route tables can't: that required screens exist, and that the
 * phone's room pages match `ROOM_PAGES`.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { ROOM_PAGES } from '@/model/room/roomPaths';
import { phoneRoutes } from '@/routeTables/phone';

test('the tables name only screens that exist, which the compiler does not check', () => {
  const folder = 'src/routeTables/';
  const tables = readdirSync(folder).filter((file) => !file.endsWith('.test.ts'));
  const source = tables.map((file) => readFileSync(folder + file, 'utf8')).join('');
  const screens = [...source.matchAll(/require\('@\/(.+)'\)(?:\.(\w+))?/g)];
  // Without any match, the loop below would pass without checking a screen.
  expect(screens).not.toEqual([]);
  for (const [, file, name] of screens) {
    const screen = readFileSync(`src/${file}.tsx`, 'utf8');
    expect(screen, file).toMatch(new RegExp(`^export .*\\b${name}\\b`, 'm'));
  }
});

test('`ROOM_PAGES` contains every page whose address could be that of a room', () => {
  // `(main)/spaces/invite` gives `invite`. A path without this prefix has no second part, and the
  // empty array drops it.
  const pages = Object.keys(phoneRoutes).flatMap((path) => path.split('(main)/spaces/')[1] ?? []);
  expect(pages.filter((page) => page !== 'index').sort()).toEqual([...ROOM_PAGES].sort());
});

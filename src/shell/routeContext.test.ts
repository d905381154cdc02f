/*
 * Checks that a table with a `.web` twin gives each surface one row per route, under the same key,
 * and that a module is loaded only when its route is requested.
 */
import { expect, test, vi } from 'vitest';
import { createRouteContext, routesOfSurface } from '@/shell/routeContext';

test.each([
  ['phone', 'list'],
  ['desktop', 'wide list'],
  ['browser', 'wide list'],
] as const)('the %s surface loads the %s, once, and no other row', (surface, wanted) => {
  const loaded = vi.fn();
  const row = (name: string) => () => {
    loaded(name);
    return { default: () => null };
  };
  const table = { 'machines.web': row('wide list'), machines: row('list'), index: row('start') };
  const context = createRouteContext(routesOfSurface(table, surface));

  expect(context.keys()).toEqual(['./machines.tsx', './index.tsx']);
  // Each call of a row builds a new object, so identity shows that the second request reuses the
  // first result.
  expect(context('./machines.tsx')).toBe(context('./machines.tsx'));
  expect(loaded.mock.calls).toEqual([[wanted]]);
});

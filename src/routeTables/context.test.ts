/*
 * Checks that building a route context lists its keys without running a loader, and that a second
 * lookup returns the module kept from the first.
 */
import { expect, test, vi } from 'vitest';
import { createRouteContext } from '@/routeTables/context';

test('a route is loaded when it is first looked up, and only once', () => {
  const load = vi.fn(() => () => null);
  const context = createRouteContext({ machines: load, index: vi.fn() });

  expect(context.keys()).toEqual(['./machines.tsx', './index.tsx']);
  expect(load).not.toHaveBeenCalled();
  expect(context('./machines.tsx')).toBe(context('./machines.tsx'));
  expect(load).toHaveBeenCalledTimes(1);
});

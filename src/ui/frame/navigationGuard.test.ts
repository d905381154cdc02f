import { expect, test, vi } from 'vitest';
import { createNavigationGuard } from './navigationGuard';

test('the screen that registered last holds every navigation until it lets go', () => {
  const guard = createNavigationGuard();
  const navigate = vi.fn();
  const held: (() => void)[] = [];
  const endFirst = guard.register(vi.fn());
  const endSecond = guard.register((navigation) => held.push(navigation));

  endFirst();
  guard.request(navigate);
  expect(navigate).not.toHaveBeenCalled();
  held[0]?.();
  expect(navigate).toHaveBeenCalledTimes(1);

  endSecond();
  guard.request(navigate);
  expect(navigate).toHaveBeenCalledTimes(2);
});

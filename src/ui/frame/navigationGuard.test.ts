import { expect, test, vi } from 'vitest';
import { createNavigationGuard } from './navigationGuard';

test('the guard that was registered last decides about every navigation until it is removed', () => {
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

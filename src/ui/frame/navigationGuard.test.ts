import { expect, test, vi } from 'vitest';
import { askBeforeNavigation, createNavigationGuard } from './navigationGuard';

test('every registered guard decides about a navigation, the last one first', () => {
  const guard = createNavigationGuard();
  const navigate = vi.fn();
  const held: (() => void)[] = [];
  const endForm = guard.register((navigation) => held.push(navigation));
  const endDialog = guard.register((navigation) => navigation());
  guard.register(() => {})();

  guard.request(navigate);
  expect(navigate).not.toHaveBeenCalled();
  held[0]?.();
  expect(navigate).toHaveBeenCalledOnce();

  endDialog();
  guard.request(navigate);
  expect(held).toHaveLength(2);
  endForm();
  guard.request(navigate);
  expect(navigate).toHaveBeenCalledTimes(2);
});

test('of the navigations that are requested while a question is open, only the last one runs', async () => {
  const answers: ((mayLeave: boolean) => void)[] = [];
  const guard = askBeforeNavigation(() => new Promise((answer) => answers.push(answer)));
  const opened: string[] = [];
  const press = (page: string) => guard(() => opened.push(page));
  const answer = async (mayLeave: boolean) => answers.shift()?.(mayLeave);

  press('first');
  press('second');
  expect(answers).toHaveLength(1);
  await answer(false);
  press('third');
  press('fourth');
  await answer(true);
  expect([opened, answers]).toEqual([['fourth'], []]);
});

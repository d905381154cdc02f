import { expect, it } from 'vitest';
import { currentOnly } from '@/model/async/currentOnly';

it('only the answer to the latest request is wanted, and only while the owner is the same', () => {
  let account = 'a';
  const requests = currentOnly(() => account);
  const first = requests.begin();
  expect(first()).toBe(true);
  const second = requests.begin();
  expect([first(), second()]).toEqual([false, true]);
  account = 'b';
  expect(second()).toBe(false);
  const third = requests.begin();
  requests.cancel();
  expect(third()).toBe(false);
});

import { expect, it } from 'vitest';
import { boundTo } from './boundTo';

it('passes calls on until the owner ends, then refuses them, even if the caller has kept a method', async () => {
  const store = {
    rows: [] as string[],
    async add(row: string) {
      return this.rows.push(row);
    },
  };
  let current = true;
  const view = boundTo(store, () => current);
  const { add } = view;

  expect(await add('early')).toBe(1);
  current = false;
  await expect(add('late')).rejects.toThrow('sync lifecycle expired');
  expect(view.rows).toEqual(['early']);
});

import { expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import { createSessionRename } from './sessionRename';

test('an unchanged title and a second press send nothing, and a late answer leaves the next dialog open', async () => {
  const rename = vi.fn(() => delay(0));
  const dialog = createSessionRename({ rename, onFailure() {} });
  dialog.open({ id: 'a', title: ' Notes' });
  await dialog.confirm();
  expect(rename).not.toHaveBeenCalled();

  dialog.open({ id: 'a', title: ' Notes' });
  dialog.setInput('\u3000周报 ');
  const saves = [dialog.confirm(), dialog.confirm()];
  dialog.close();
  dialog.open({ id: 'b', title: 'Other' });
  await Promise.all(saves);
  expect(rename.mock.calls).toEqual([['a', '周报']]);
  expect(dialog.getState()).toMatchObject({ sessionId: 'b', input: 'Other', saving: false });
});

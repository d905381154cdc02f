import { expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import { createSessionRename } from './sessionRename';

test('a second press sends nothing, and a late answer leaves the next dialog open', async () => {
  const rename = vi.fn(() => delay(0));
  const dialog = createSessionRename({ rename, onFailure() {} });
  dialog.open({ id: 'a', title: '\u3000周报 ' });
  const saves = [dialog.confirm(), dialog.confirm()];
  dialog.close();
  dialog.open({ id: 'b', title: 'Other' });
  await Promise.all(saves);
  expect(rename.mock.calls).toEqual([['a', '周报']]);
  expect(dialog.getState()).toEqual({ sessionId: 'b', input: 'Other', saving: false });
});

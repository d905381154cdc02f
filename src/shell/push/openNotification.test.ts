import { expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import type { Session } from '@/model/session/session';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import {
  openNotification,
  openWaitingNotification,
  restoreRecentNotification,
  usePendingNavigation,
} from './openNotification';

const signIn = (id: string) => useAuthStore.getState().login('t', 'r', { id, name: id });

test.each([
  ['ada', 'ada', true],
  ['ada', 'ben', false],
  [null, 'ben', true],
])(
  'a notification that was opened while %s was signed in is shown to %s after the next sign-in: %s',
  async (before, next, leads) => {
    await useAuthStore.getState().logout();
    if (before) await signIn(before);
    await openNotification({ roomId: 'r1' });
    await useAuthStore.getState().logout();
    restoreRecentNotification();
    await signIn(next);
    openWaitingNotification();
    expect(!!usePendingNavigation.getState().state).toBe(leads);
  },
);

test('a session that is not found within a second opens without its project, and a late answer changes nothing', async () => {
  vi.useFakeTimers();
  await signIn('ada');
  vi.spyOn(db, 'getSession').mockResolvedValue(undefined);
  const session = { id: 's1', machineId: 'm', workDir: '/w' } as Session;
  vi.spyOn(sessionAccountClient, 'getSession').mockReturnValue(delay(2000).then(() => session));
  void openNotification({ sessionId: 's1' });
  await vi.advanceTimersByTimeAsync(999);
  expect(usePendingNavigation.getState().state).toBeNull();
  await vi.advanceTimersByTimeAsync(1);
  const { state } = usePendingNavigation.getState();
  const chat = { name: 'chat/[sessionId]/index', params: { sessionId: 's1' } };
  expect(state?.routes[0].state.routes).toEqual([{ name: 'index' }, chat]);
  await vi.runAllTimersAsync();
  expect(usePendingNavigation.getState().state).toBe(state);
});

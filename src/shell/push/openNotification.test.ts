import { expect, test } from 'vitest';
import { useAuthStore } from '@/service/sign-in/authStore';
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
    usePendingNavigation.setState({ state: null });
    await useAuthStore.getState().logout();
    restoreRecentNotification();
    await signIn(next);
    openWaitingNotification();
    expect(!!usePendingNavigation.getState().state).toBe(leads);
  },
);

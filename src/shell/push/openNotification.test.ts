/*
 * Exercises how an opened notification becomes pending navigation: first the lookup of its
 * session, where the database and the service compete, then the wait across a sign-out and the
 * next sign-in. The tests share the real auth store, the pending navigation and the module's own
 * memory, so each sets up its sign-in itself.
 */
import { expect, test, vi } from 'vitest';
import { delay } from '@/model/async/delay';
import type { Room } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import {
  openNotification,
  openNotificationsAfterSignIn,
  usePendingNavigation,
} from './openNotification';

const signIn = (id: string) => useAuthStore.getState().login('t', 'r', { id, name: id });

test('a session that is not found within a second opens without its project, and a late answer changes nothing', async () => {
  vi.useFakeTimers();
  await signIn('ada');
  vi.spyOn(db, 'getSession').mockResolvedValue(undefined);
  const session = { id: 's1', machineId: 'm', workDir: '/w' } as Session;
  vi.spyOn(sessionAccountClient, 'getSession').mockReturnValue(delay(2000).then(() => session));
  void openNotification({ sessionId: 's1' });
  // One millisecond short of the lookup's limit nothing is decided yet. At 1000 the limit wins
  // against the service, which needs 2000.
  await vi.advanceTimersByTimeAsync(999);
  expect(usePendingNavigation.getState().state).toBeNull();
  await vi.advanceTimersByTimeAsync(1);
  const { state } = usePendingNavigation.getState();
  const chat = { name: 'chat/[sessionId]/index', params: { sessionId: 's1' } };
  expect(state?.routes[0].state.routes).toEqual([{ name: 'index' }, chat]);
  await vi.runAllTimersAsync();
  // Compares identity, so even an equal state that the late answer set again would fail.
  expect(usePendingNavigation.getState().state).toBe(state);
  vi.useRealTimers();
});

test('while the database is still opening, the service finds the session', async () => {
  await signIn('ada');
  // This promise never settles. The lookup takes the first source that succeeds, so the service's
  // answer is enough.
  vi.spyOn(db, 'getSession').mockReturnValue(new Promise(() => {}));
  const session = { id: 's1', machineId: 'm', workDir: '/w' } as Session;
  vi.spyOn(sessionAccountClient, 'getSession').mockResolvedValue(session);
  await openNotification({ sessionId: 's1' });
  const screens = usePendingNavigation.getState().state?.routes[0].state.routes;
  expect(screens?.map(({ name }) => name)).toEqual(['index', 'project', 'chat/[sessionId]/index']);
});

const refusal = (status: number) => Object.assign(new Error('refused'), { status });

// A notification opened by ada is not opened again for ben, because the account ids differ. One
// opened while nobody was signed in goes to whoever comes next, unless the service refuses the
// room: 403 and 404 end it, but 500 says nothing about access.
test.each([
  ['ada', 'ada', undefined, true],
  ['ada', 'ben', undefined, false],
  [null, 'ben', undefined, true],
  [null, 'ben', refusal(403), false],
  [null, 'ben', refusal(404), false],
  [null, 'ben', refusal(500), true],
])(
  'a notification that was opened while %s was signed in is shown to %s after the next sign-in, if the service answers %s: %s',
  async (before, next, failure, leads) => {
    vi.spyOn(roomAccountClient, 'getRoom').mockImplementation(async () => {
      if (failure) throw failure;
      return { room: {} as Room, membershipId: null };
    });
    // The starting state is set before the subscription begins, so that these changes of account
    // don't reach its listener.
    await useAuthStore.getState().logout();
    if (before) await signIn(before);
    const end = openNotificationsAfterSignIn();
    await openNotification({ roomId: 'r1' });
    await useAuthStore.getState().logout();
    await signIn(next);
    // The listener doesn't wait for the notification that it opens, so the promises get a turn to
    // settle here.
    await delay(0);
    expect(!!usePendingNavigation.getState().state).toBe(leads);
    expect(!!usePendingNavigation.getState().target).toBe(leads);
    end();
  },
);

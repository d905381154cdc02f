/*
 * These tests run the check of a stored sign-in and the nickname prompt against the real stores,
 * with `fetch` replaced by one mock. Each test begins signed in as ada and ends signed out,
 * because the stores are shared by all tests here. By default the mock sends a profile with a
 * newer name than the stored one, so a test can tell which of the two it sees.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useAuthRecovery } from '@/service/sign-in/authRecovery';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  offerAccountNicknameSetup,
  requestNicknameSetup,
  useNicknamePrompt,
} from '@/service/sign-in/nicknameSetup';
import { validateStoredSession } from '@/service/sign-in/storedSession';
import { useProfileDevicesStore } from '@/storage/documents/profileDevices';

const ada = { id: 'ada', name: 'Ada', nameSetupRequired: true };
const ben = { id: 'ben', name: 'Ben' };
const device = { id: 'd1', platform: 'ios', name: 'Phone', current: true, lastActiveAt: '' };

const service = vi.fn<(url: string, request: RequestInit) => Promise<Response>>();
const { login, logout, loadFromStorage } = useAuthStore.getState();

beforeEach(async () => {
  vi.stubGlobal('fetch', service);
  service.mockReset().mockImplementation(async (url) => {
    const body = url.endsWith('/devices') ? [device] : { user: { ...ada, name: 'Ada L' } };
    return new Response(JSON.stringify(body));
  });
  await login('a1', 'r1', ada);
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await logout();
});

test('at the start, profile and devices are updated, and the new profile is stored', async () => {
  await validateStoredSession();
  // Clears the user in memory only, so the name checked below must come from the storage.
  useAuthStore.setState({ user: null });
  await loadFromStorage();
  expect(useAuthStore.getState().user?.name).toBe('Ada L');
  expect(useProfileDevicesStore.getState()).toMatchObject({ userId: 'ada', devices: [device] });
});

test('the person is told the reason if the service ends the sign-in, but not after signing out', async () => {
  // Every request gets a 401, a token refresh included, so the sign-in can't be recovered.
  service.mockImplementation(async () => new Response('{}', { status: 401 }));
  await validateStoredSession();
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
  expect(useAuthRecovery.getState().issue).toBe('session-expired');

  await login('a2', 'r2', ada);
  expect(useAuthRecovery.getState().issue).toBeNull();
  await logout();
  expect(useAuthRecovery.getState().issue).toBeNull();
});

test('a profile that arrives after another account has signed in is ignored', async () => {
  const validation = validateStoredSession();
  // The validation is already waiting for its answers here. The profile that arrives has the id
  // `ada` while the store holds `ben`, so nothing is written.
  await login('b1', 's1', ben);
  await validation;
  expect(useAuthStore.getState()).toMatchObject({ token: 'b1', user: ben });
});

test('without a sign-in, the start sends no request', async () => {
  await logout();
  await validateStoredSession();
  expect(service).not.toHaveBeenCalled();
});

test('a new nickname is sent to the service and stored in the user record', async () => {
  offerAccountNicknameSetup(ada);
  await useNicknamePrompt.getState().prompt?.save('Ada L');
  expect(service.mock.lastCall?.[1]).toMatchObject({ method: 'PATCH', body: '{"name":"Ada L"}' });
  expect(useAuthStore.getState()).toMatchObject({ token: 'a1', user: { name: 'Ada L' } });

  await login('b1', 's1', ben);
  service.mockClear();
  // If the prompt is already gone, `?.` skips the call. If it is still open, its `save` must not
  // send ada's name for ben's account.
  await useNicknamePrompt.getState().prompt?.save('Ada M');
  expect(service).not.toHaveBeenCalled();
});

test('a new nickname prompt closes the earlier one', async () => {
  const save = async () => {};
  const first = requestNicknameSetup({ name: 'first', save });
  const earlier = useNicknamePrompt.getState().prompt;
  const second = requestNicknameSetup({ name: 'second', save });
  await first;
  // A late `finish` of the replaced prompt must not close the one that is now open.
  earlier?.finish();
  expect(useNicknamePrompt.getState().prompt?.name).toBe('second');
  useNicknamePrompt.getState().prompt?.finish();
  await second;
  expect(useNicknamePrompt.getState().prompt).toBeNull();
});

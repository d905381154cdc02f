import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthUser } from '@/model/account/authUser';
import type { KeyValueStore } from '@/platform/keyValue/types';
import { createKeychainAuthStorage } from '@/service/sign-in/authStorage';
import { createAuthStore } from '@/service/sign-in/authStore';

const ada: AuthUser = { id: 'ada', name: 'Ada' };
const ben: AuthUser = { id: 'ben', name: 'Ben' };

const allFailures: Record<string, number>[] = [];

/** A store that refuses as many reads, writes and removals as `failures` contains. */
function disk(entries: Record<string, string> = {}) {
  const held = new Map(Object.entries(entries));
  const failures = { getItem: 0, setItem: 0, removeItem: 0 };
  allFailures.push(failures);
  const attempt = async <Result>(operation: keyof typeof failures, run: () => Result) => {
    if (failures[operation]-- > 0) throw new Error(`${operation} refused`);
    return run();
  };
  const store: KeyValueStore = {
    getItem: (key) => attempt('getItem', () => held.get(key) ?? null),
    setItem: (key, value) => attempt('setItem', () => void held.set(key, value)),
    removeItem: (key) => attempt('removeItem', () => void held.delete(key)),
  };
  return { ...store, held, failures };
}

let storage: ReturnType<typeof disk>;
beforeEach(() => {
  storage = disk();
});
afterEach(() => {
  vi.useRealTimers();
  // A sign-out goes on trying until it can remove its record. This lets it succeed before the next test file
  // begins.
  for (const failures of allFailures.splice(0)) failures.removeItem = 0;
});

/** The state of the sign-in after a restart of the app. */
async function restarted(from: KeyValueStore = storage) {
  const store = createAuthStore(from);
  await store.getState().loadFromStorage();
  return store.getState();
}

test('a sign-in is restored after a restart, even if the disk has refused to write it twice', async () => {
  storage.failures.setItem = 2;
  await createAuthStore(storage).getState().login('a1', 'r1', ada);
  storage.failures.getItem = 2;
  expect(await restarted()).toMatchObject({
    token: 'a1',
    refreshToken: 'r1',
    user: ada,
    isAuthenticated: true,
  });
});

test('a sign-in that cannot be written is undone, unless a newer sign-in has begun', async () => {
  const store = createAuthStore(storage);
  await store.getState().login('a1', 'r1', ada);

  storage.failures.setItem = 3;
  await expect(store.getState().login('b1', 's1', ben)).rejects.toThrow('setItem refused');
  expect(store.getState()).toMatchObject({ token: 'a1', user: ada, isAuthenticated: true });

  storage.failures.setItem = 3;
  const failing = expect(store.getState().login('b1', 's1', ben)).rejects.toThrow();
  const newer = store.getState().login('b2', 's2', ben);
  await failing;
  await newer;
  expect(store.getState()).toMatchObject({ token: 'b2', refreshToken: 's2' });
});

test('renewed tokens that cannot be written are used nevertheless, and written later', async () => {
  vi.useFakeTimers();
  const store = createAuthStore(storage);
  await store.getState().login('a1', 'r1', ada);
  storage.failures.setItem = 4;
  const renewals = [
    store.getState().login('a2', 'r2', ada),
    store.getState().login('a3', 'r3', ada),
  ];
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all(renewals);
  storage.failures.setItem = 3;
  const last = store.getState().login('a4', 'r4', ada);
  await vi.advanceTimersByTimeAsync(100);
  await last;
  expect(store.getState()).toMatchObject({ token: 'a4', refreshToken: 'r4' });
  expect((await restarted()).refreshToken).toBe('r3');

  await vi.advanceTimersByTimeAsync(5000);
  expect((await restarted()).refreshToken).toBe('r4');
});

test('after a sign-in and an immediate sign-out, nothing is left on the disk', async () => {
  const store = createAuthStore(storage);
  const login = store.getState().login('a1', 'r1', ada);
  const logout = store.getState().logout();
  expect(store.getState()).toMatchObject({ token: null, user: null, isAuthenticated: false });
  await Promise.all([login, logout]);
  expect(storage.held.size).toBe(0);
});

test.each([2, 99])(
  'nobody is signed in after a sign-out, even if the removal of the record fails %i times',
  async (failures) => {
    const store = createAuthStore(storage);
    await store.getState().login('a1', 'r1', ada);
    storage.failures.removeItem = failures;
    await store.getState().logout();
    expect((await restarted()).isAuthenticated).toBe(false);
    expect([...storage.held.values()].join()).not.toMatch(/a1|r1/);
  },
);

test('a record that could not be removed at a sign-out is removed later, even after a failed new sign-in', async () => {
  vi.useFakeTimers();
  const store = createAuthStore(storage);
  await store.getState().login('a1', 'r1', ada);
  Object.assign(storage.failures, { setItem: Infinity, removeItem: Infinity });
  const changes = [store.getState().logout(), store.getState().login('b1', 's1', ben)];
  const settled = Promise.allSettled(changes);
  await vi.advanceTimersByTimeAsync(200);
  expect((await settled).map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);

  Object.assign(storage.failures, { setItem: 0, removeItem: 0 });
  await vi.advanceTimersByTimeAsync(5000);
  expect((await restarted()).isAuthenticated).toBe(false);
});

test.each(['', 'no JSON', 'null', '{"user":{"id":"ada"}}'])(
  'with the stored record %j, nobody is signed in',
  async (record) => {
    storage = disk({ vantorel_auth: record });
    expect((await restarted()).isAuthenticated).toBe(false);
  },
);

test.each([
  ['no JSON', 'corrupt'],
  ['{"token":null,"user":null}', 'missing'],
  [new Error('locked'), 'unavailable'],
])('the stored record %s is reported as "%s"', async (record, status) => {
  const report = vi.fn();
  const getItem = async () => {
    if (record instanceof Error) throw record;
    return record;
  };
  await createAuthStore({ ...disk(), getItem }, { report })
    .getState()
    .loadFromStorage();
  expect(report.mock.calls).toEqual([[status]]);
});

test('a sign-in during the start is not replaced by the stored one', async () => {
  await createAuthStore(storage).getState().login('a1', 'r1', ada);
  let read = () => {};
  const slow: KeyValueStore = {
    ...storage,
    getItem: (key) => new Promise((resolve) => (read = () => resolve(storage.getItem(key)))),
  };
  const store = createAuthStore(slow);
  const loading = store.getState().loadFromStorage();
  await new Promise((resolve) => setTimeout(resolve));
  await store.getState().login('b1', 's1', ben);
  read();
  await loading;
  expect(store.getState().user).toBe(ben);
});

test('the keychain contains only the tokens, which are ignored without the matching user record', async () => {
  const keychain = disk();
  const documents = disk();
  const split = createKeychainAuthStorage(keychain, documents);
  const user = { ...ada, avatar: null, name: 'x'.repeat(4000) };
  const store = createAuthStore(split);
  await store.getState().login('a1', 'r1', user);

  expect([...keychain.held.keys()]).toEqual(['vantorel_auth']);
  expect(keychain.held.get('vantorel_auth')?.length).toBeLessThan(2048);
  expect([...documents.held.values()].join()).not.toMatch(/a1|r1/);
  expect(await restarted(split)).toMatchObject({ token: 'a1', refreshToken: 'r1', user });

  // The app is closed between the two writes of renewed tokens. The service accepts no others from now on.
  documents.failures.setItem = 1;
  const renewed = JSON.stringify({ token: 'a2', refreshToken: 'r2', user });
  await expect(split.setItem('vantorel_auth', renewed)).rejects.toThrow();
  expect(await restarted(split)).toMatchObject({ refreshToken: 'r2', user });

  // An iPhone keeps the keychain when the app is deleted and installed again.
  const reinstalled = createKeychainAuthStorage(keychain, disk());
  expect((await restarted(reinstalled)).isAuthenticated).toBe(false);

  // The app is closed between the two writes of another account's sign-in.
  documents.failures.setItem = 1;
  const bens = JSON.stringify({ token: 'b1', refreshToken: 's1', user: ben });
  await expect(split.setItem('vantorel_auth', bens)).rejects.toThrow();
  expect((await restarted(split)).isAuthenticated).toBe(false);

  await store.getState().logout();
  expect(keychain.held.size + documents.held.size).toBe(0);
});

test('nobody is signed in after a sign-out, even if the keychain refuses every change', async () => {
  const keychain = disk();
  const split = createKeychainAuthStorage(keychain, disk());
  const store = createAuthStore(split);
  await store.getState().login('a1', 'r1', ada);
  Object.assign(keychain.failures, { setItem: Infinity, removeItem: Infinity });

  await store.getState().logout();

  expect((await restarted(split)).isAuthenticated).toBe(false);
});

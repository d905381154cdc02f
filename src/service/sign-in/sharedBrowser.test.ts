/*
 * Property tests play random steps in two tabs that share one storage, one lock queue and one
 * simulated service, and check the stored sign-in after each step. Every request waits twice on a
 * promise that fast-check's scheduler releases, so the order of arrivals is part of the random
 * input. `openBrowser` builds this world and `use` plays the steps in it. The stubs of `fetch` and
 * `navigator` are global, so each run replaces those of the run before it.
 */
import fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { keyedQueue } from '@/model/async/keyedQueue';
import { createApiClient } from '@/service/http/httpClient';
import { createAuthStore } from '@/service/sign-in/authStore';

type Person = 'ada' | 'ben';

/** A service that accepts each refresh token once. `travel` ends when a request or an answer arrives. */
function openService(travel: () => Promise<void>) {
  // Access and refresh tokens share this map. A token is valid exactly as long as it has an entry,
  // so expiring, revoking and using up a token are all deletions.
  const owners = new Map<string, Person>();
  let count = 0;
  const issue = (person: Person) => {
    count += 1;
    const [token, refreshToken] = [`access ${count}`, `refresh ${count}`] as const;
    owners.set(token, person).set(refreshToken, person);
    return { token, refreshToken, user: { id: person, name: '' } };
  };
  const forget = (isMeant: (token: string, owner: Person) => boolean) => {
    for (const [token, owner] of owners) if (isMeant(token, owner)) owners.delete(token);
  };
  // For an ordinary request the result is the id of the token's owner; for an unknown token it is
  // undefined, which `fetch` turns into a 401. A refresh token is deleted before the new pair is
  // issued, so a second refresh with it gets a 401.
  function answer(url: string, { headers, body }: RequestInit): unknown {
    const isRefresh = url.endsWith('/auth/refresh');
    const token = isRefresh
      ? JSON.parse(`${body}`).refreshToken
      : new Headers(headers).get('Authorization')?.replace('Bearer ', '');
    const person = owners.get(token);
    if (!isRefresh || !person) return person;
    owners.delete(token);
    return issue(person);
  }
  return {
    issue,
    // Refresh tokens stay valid, so a tab can still recover. `revoke` takes both kinds.
    expire: () => forget((token) => token.startsWith('access')),
    revoke: (person: Person) => forget((_, owner) => owner === person),
    async fetch(url: string, request: RequestInit) {
      await travel();
      // The service decides between the two waits. So a refresh token can already be used up while
      // the tab that sent it has not yet received the new one.
      const result = answer(url, request);
      await travel();
      return new Response(JSON.stringify(result ?? null), { status: result ? 200 : 401 });
    },
  };
}

/** A browser with two tabs. Its functions are what can happen there. */
function openBrowser(travel: () => Promise<void>) {
  const service = openService(travel);
  vi.stubGlobal('fetch', service.fetch);
  // Both tabs get the same queue, as tabs of one origin share the browser's Web Locks. The options
  // argument is ignored.
  const locks = keyedQueue();
  const request = (name: string, _: object, work: () => Promise<unknown>) => locks.run(name, work);
  vi.stubGlobal('navigator', { locks: { request } });

  const disk = new Map<string, string>();
  const storage = {
    getItem: async (key: string) => disk.get(key) ?? null,
    setItem: async (key: string, value: string) => void disk.set(key, value),
    removeItem: async (key: string) => void disk.delete(key),
  };
  function openTab() {
    const { getState } = createAuthStore(storage, { isShared: true });
    const auth = {
      ...getState(),
      // Read at each call. The values spread in from `getState()` are a snapshot, whose token
      // would be out of date after the first refresh.
      getToken: () => getState().token,
      getRefreshToken: () => getState().refreshToken,
      getUser: () => getState().user,
    };
    return { getState, ...createApiClient({ getBaseUrl: () => 'http://service', auth }) };
  }
  const tabs = [openTab(), openTab()] as const;
  /** Who has signed in last and has not signed out. */
  let current: Person | null = null;
  // True once the service has revoked the tokens of `current`. Until the next sign-in, the storage
  // may then hold that person or nobody.
  let isRevoked = false;

  return {
    expire: service.expire,
    async signIn(tab: 0 | 1, person: Person) {
      const { user: before, login } = tabs[tab].getState();
      if (before?.id === person) return;
      current = person;
      isRevoked = false;
      const { token, refreshToken, user } = service.issue(person);
      await login(token, refreshToken, user);
    },
    async signOut(tab: 0 | 1) {
      const { user, logout } = tabs[tab].getState();
      // A tab may still show somebody whom the other tab has replaced. If tab 0 shows ada after
      // ben has signed in on tab 1, signing out in tab 0 leaves `current` at ben.
      if (user?.id === current) current = null;
      await logout();
    },
    async reload(tab: 0 | 1) {
      const { isAuthenticated, loadFromStorage } = tabs[tab].getState();
      if (!isAuthenticated) await loadFromStorage();
    },
    /** The service has sent a newer record of the person, which is stored with the tokens. */
    async rename(tab: 0 | 1) {
      const { user, token, refreshToken, login } = tabs[tab].getState();
      if (user && token && refreshToken)
        await login(token, refreshToken, { ...user, name: `${user.name}!` });
    },
    request(tab: 0 | 1) {
      const { getState, authApi } = tabs[tab];
      const shown = getState().user?.id;
      const onAnswer = (sender: unknown) => {
        expect(sender).toBe(shown);
        return 'answered';
      };
      // The promise is wrapped in an object because `use` awaits each step. A bare promise would
      // be awaited too, and its answer arrives only when the scheduler releases it later. A
      // refused request must be a 401 and gives undefined instead of 'answered'.
      return { sent: authApi('/me').then(onAnswer, ({ status }) => expect(status).toBe(401)) };
    },
    revoke(_: 0 | 1, person: Person) {
      service.revoke(person);
      if (person === current) isRevoked = true;
    },
    check() {
      const stored = JSON.parse([...disk.values()][0] ?? 'null')?.user.id ?? null;
      expect(isRevoked ? [current, null] : [current]).toContain(stored);
    },
    /** Who is signed in when the browser is opened again. */
    async reopen() {
      const { getState, authApi } = openTab();
      await getState().loadFromStorage();
      const sent = authApi('/me').catch(() => null);
      return { sent, expected: isRevoked ? null : current };
    },
  };
}

afterEach(() => vi.unstubAllGlobals());

type Browser = ReturnType<typeof openBrowser>;
type Step = [
  name: Exclude<keyof Browser, 'check' | 'reopen'>,
  tab: 0 | 1,
  Person,
  arrivals: number,
];

/**
 * A name that is passed twice is drawn twice as often. `size: 'max'` lets the lists really grow up
 * to 30 steps, which the default size would not.
 */
const stepsOf = (...names: Step[0][]) => {
  const tab = fc.constantFrom<(0 | 1)[]>(0, 1);
  const person = fc.constantFrom<Person[]>('ada', 'ben');
  const step = fc.tuple(fc.constantFrom(...names), tab, person, fc.nat(3));
  return fc.array(step, { maxLength: 30, size: 'max' });
};

/** Returns the results of all requests. */
async function use(browser: Browser, scheduler: fc.Scheduler, steps: Step[]): Promise<unknown[]> {
  const requests: Promise<unknown>[] = [];
  for (const [name, tab, person, arrivals] of steps) {
    // No token expires right after the service has issued it.
    if (name === 'expire') await scheduler.waitIdle();
    const result = await browser[name](tab, person);
    if (result) requests.push(result.sent);
    // `waitOne` throws when nothing is scheduled, hence the look at `count()`.
    for (let n = 0; n < arrivals && scheduler.count() > 0; n += 1) {
      await scheduler.waitOne();
      // What a tab does with an answer, such as reading and writing the sign-in, is not interrupted by the other tab.
      await new Promise(setImmediate);
    }
    browser.check();
  }
  const results = await scheduler.waitFor(Promise.all(requests));
  // The remaining answers have arrived since the last check and may have changed the storage.
  browser.check();
  return results;
}

const numRuns = Number(process.env.RUNS ?? 300);

test('two people share a browser: each request is sent as the person on the screen, and nobody’s sign-in returns or is ended by the other', async () => {
  const all = stepsOf(
    ...(['signIn', 'signIn', 'signOut', 'reload', 'rename'] as const),
    ...(['expire', 'request', 'request', 'revoke'] as const),
  );
  const run = fc.asyncProperty(fc.scheduler(), all, async (scheduler, steps) => {
    const browser = openBrowser(() => scheduler.schedule(Promise.resolve()));
    await use(browser, scheduler, steps);
    const { sent, expected } = await browser.reopen();
    expect(await scheduler.waitFor(sent)).toBe(expected);
  });
  await fc.assert(run, { numRuns });
});

test('one person uses two tabs: whatever expires, every request is answered', async () => {
  const ordinary = stepsOf('expire', 'request', 'request', 'rename');
  const run = fc.asyncProperty(fc.scheduler(), ordinary, async (scheduler, steps) => {
    const browser = openBrowser(() => scheduler.schedule(Promise.resolve()));
    await browser.signIn(0, 'ada');
    // The second tab takes the sign-in from the shared storage. Both tabs now hold the same
    // refresh token, which the service accepts only once.
    await browser.reload(1);
    for (const result of await use(browser, scheduler, steps)) expect(result).toBe('answered');
  });
  await fc.assert(run, { numRuns });
});

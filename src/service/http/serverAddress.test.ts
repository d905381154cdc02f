/*
 * Checks which service address the app uses after a start, and when it probes the built-in address
 * and stores it. The module under test reads its record once, while it is being imported, so
 * `started` fills the storage first and imports the module afterwards. `fetch` is replaced by
 * `probe`, whose calls show whether a detection took place.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const key = 'vantorel:server';
const day = 24 * 60 * 60 * 1000;
const builtIn = 'https://vantorel.example';

const probe = vi.fn<(url: string) => Promise<Response>>();
beforeEach(() => {
  // Without this, the next import would return the module with the `current` and `loaded` of the
  // test before.
  vi.resetModules();
  vi.stubGlobal('fetch', probe);
  // A status of 500 is enough, because `isReachable` accepts whatever answer arrives.
  probe.mockReset().mockResolvedValue(new Response('', { status: 500 }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

/** Starts the app on a phone on which this record is stored. */
async function started(record?: unknown) {
  const { getItem, setItem } = await import('@/platform/keyValue');
  if (record !== undefined) {
    await setItem(key, typeof record === 'string' ? record : JSON.stringify(record));
  }
  const address = await import('@/service/http/serverAddress');
  await address.loadServerConfig();
  return { ...address, stored: async () => JSON.parse((await getItem(key)) ?? 'null') };
}

test('the first detection stores the built-in address as soon as a server answers there', async () => {
  const app = await started();
  // Only the first probe fails. The second call of `ensureDetected` gets the default answer from
  // `beforeEach`.
  probe.mockRejectedValueOnce(new Error('offline'));
  await app.ensureDetected();
  expect(await app.stored()).toBeNull();

  await app.ensureDetected();
  expect(probe.mock.lastCall?.[0]).toBe(`${builtIn}/health`);
  expect(await app.stored()).toMatchObject({
    resolvedUrl: builtIn,
    region: 'cn',
    source: 'timezone',
  });
});

// The age has to be below 7 days, so a record of exactly 7 days is probed again. Without a date
// the age is `NaN`, which is not below the limit either.
test.each([
  ['6 days old', { detectedAt: Date.now() - 6 * day }, 0],
  ['7 days old', { detectedAt: Date.now() - 7 * day }, 1],
  ['without a date', {}, 1],
])('a stored address %s is used until a new one is stored', async (_age, fields, probes) => {
  const app = await started({ resolvedUrl: 'http://10.0.0.9:4100', region: 'lab', ...fields });
  expect(app.getServerUrl()).toBe('http://10.0.0.9:4100');
  await app.ensureDetected();
  expect(probe).toHaveBeenCalledTimes(probes);
  expect(app.getServerUrl()).toBe(probes ? builtIn : 'http://10.0.0.9:4100');
});

// The first record can't be parsed, and the next two each lack a value. The last one is complete,
// but its host is a former one, so `load` moves it to the built-in address.
test.each([
  'no JSON',
  { resolvedUrl: 'http://10.0.0.9', region: '' },
  { resolvedUrl: '', region: 'cn' },
  { resolvedUrl: 'https://api.vantorel.example', region: 'global' },
])('with the stored record %j, the built-in address is used', async (record) => {
  const app = await started(record);
  expect([app.getServerUrl(), app.getDetectedRegion()]).toEqual([builtIn, 'cn']);
});

test('an address that the build sets is used in place of the one that an earlier build has stored', async () => {
  vi.stubEnv('EXPO_PUBLIC_SERVER_URL', 'https://new.example/');
  const record = { resolvedUrl: builtIn, region: 'cn', detectedAt: Date.now() };
  const app = await started(record);
  await app.ensureDetected();
  expect(app.getServerUrl()).toBe('https://new.example');
  // With an address from the build, `load` and `ensureDetected` both return early, so the record
  // is neither read nor replaced.
  expect(await app.stored()).toEqual(record);
});

import { afterEach, expect, test, vi } from 'vitest';
import { fetchLatestCliVersion, useLatestCliVersion } from './cliVersion';

afterEach(() => {
  vi.unstubAllGlobals();
  useLatestCliVersion.setState({ version: null });
});

function registry(...answers: Response[]) {
  const fetch = vi.fn(async (_url: string, _request: RequestInit) => answers.shift());
  vi.stubGlobal('fetch', fetch);
  return fetch;
}

test('all callers share one lookup; only a forced lookup asks the registry again, past the HTTP cache', async () => {
  const fetch = registry(Response.json({ version: '0.3.71' }), Response.json({ version: '1.0.0' }));
  await Promise.all(Array.from({ length: 10 }, () => fetchLatestCliVersion()));
  expect(await fetchLatestCliVersion()).toBe('0.3.71');
  expect(await fetchLatestCliVersion({ force: true })).toBe('1.0.0');
  expect(await fetchLatestCliVersion()).toBe('1.0.0');
  expect(fetch.mock.calls.map(([, { cache }]) => cache)).toEqual([undefined, 'no-store']);
});

test.each([
  ['a refusal', () => Response.json({ version: '9.9.9' }, { status: 503 })],
  ['no version', () => Response.json({ version: 7 })],
  ['no JSON', () => new Response('<html>')],
])(
  '%s fails the lookup; the next call repeats it, and a known version stays',
  async (_, failure) => {
    registry(failure(), Response.json({ version: '0.3.71' }), failure());
    await expect(fetchLatestCliVersion()).rejects.toThrow();
    expect(await fetchLatestCliVersion()).toBe('0.3.71');
    await expect(fetchLatestCliVersion({ force: true })).rejects.toThrow();
    expect(await fetchLatestCliVersion()).toBe('0.3.71');
  },
);

test('on the desktop, the native shell is asked instead of the registry', async () => {
  const fetch = registry();
  const getLatestCliVersion = async () => ({ ok: true, value: { version: '1.2.3' } });
  vi.stubGlobal('vantorelDesktop', { app: { getLatestCliVersion } });
  await fetchLatestCliVersion();
  expect(useLatestCliVersion.getState().version).toBe('1.2.3');
  expect(fetch).not.toHaveBeenCalled();
});

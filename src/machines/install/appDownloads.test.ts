/*
 * Checks how download information is read, in which order platforms are offered, and how a slow
 * manifest request ends. Parsing is tested with plain objects and the time limit with a fake
 * clock, so no request is sent.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getPreferredDownloadOrder, parseAppDownloads } from './appDownloads';
import { createDownloadManifest } from './downloadManifest';

afterEach(() => void vi.useRealTimers());

/**
 * Valid as it stands, so each row below spoils exactly one field.
 */
const validEntry = {
  version: '1.2.3',
  url: 'app.dmg',
  size: 10,
  arch: 'arm64',
  status: 'stable',
  sha256: 'A'.repeat(64),
};

test.each([
  { size: '10' },
  { size: 0 },
  { sha256: undefined },
  { arch: 'mips' },
  { status: 'beta' },
  { url: '' },
  { version: 'v1.2.3' },
])('an installer with %j is left out, and the others stay', (fault) => {
  // The release's own version is valid on purpose: a desktop entry with a bad version must be
  // dropped, not given 9.9.9.
  const platforms = { macos: { ...validEntry, ...fault }, windows: validEntry };
  expect(parseAppDownloads({ version: '9.9.9', platforms })).toEqual({
    windows: { version: '1.2.3', size: 10, arch: 'arm64', status: 'stable' },
  });
});

// The version in the address wins over the release's version, which is used only when the address
// has none.
test.each([
  ['v1.2.3-rc.1/app.apk', '2.0.0', '1.2.3-rc.1'],
  ['app.apk', '2.0.0', '2.0.0'],
  ['app.apk', undefined, undefined],
])('an Android app at %s in the release %s has the version %s', (url, version, found) => {
  const manifest = parseAppDownloads({ version, platforms: { android: { url, size: 1 } } });
  expect(manifest.android?.version).toBe(found);
});

test('a document without platforms is no manifest', () => {
  expect(() => parseAppDownloads({})).toThrow('Invalid download information');
});

// The iPhone's text also matches the pattern for macOS, so the first row fails if macOS is tried
// first.
test.each([
  ['Mozilla/5.0 (iPhone; like Mac OS X)', 'ios android macos windows'],
  ['Mozilla/5.0 (Macintosh)', 'macos ios android windows'],
  ['curl', 'ios android macos windows'],
])('a visitor whose browser is "%s" sees the order %s', (userAgent, order) => {
  expect(getPreferredDownloadOrder(userAgent).join(' ')).toBe(order);
});

test('a manifest that takes longer than 15 s has failed, and can be requested again', async () => {
  vi.useFakeTimers();
  const fetchManifest = vi.fn(async (_signal: AbortSignal) => ({}));
  // Never settles, so only the time limit can end the first request. Later calls resolve with an
  // empty manifest.
  fetchManifest.mockReturnValueOnce(new Promise(() => {}));
  const downloads = createDownloadManifest(fetchManifest);
  void downloads.start();
  await vi.advanceTimersByTimeAsync(14_999);
  expect(downloads.getState().failed).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(downloads.getState().failed).toBe(true);
  // Giving up must also cancel the request, not merely report a failure.
  expect(fetchManifest.mock.calls[0]?.[0].aborted).toBe(true);

  await downloads.load();
  expect(downloads.getState()).toEqual({ manifest: {}, failed: false });
});

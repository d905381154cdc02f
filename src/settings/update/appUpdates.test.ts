import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { i18n } from '@/i18n/setup';
import { delay } from '@/model/async/delay';
import { readable } from '@/model/screen/screenModel';
import { UPDATES_AT_REST, type UpdateAnswer } from '@/platform/updates/types';
import { withWrite } from '@/storage/database/database';
import { createAppUpdater } from './appUpdater';
import { type AppUpdateInputs, resolveAppUpdateState } from './appUpdateState';
import { useNativeRelease } from './nativeRelease';

const stateWith = (inputs: Partial<AppUpdateInputs>) =>
  resolveAppUpdateState(
    {
      os: 'android',
      installedVersion: '1.9.0',
      currentVersionLabel: 'v1.9.0',
      supported: true,
      updatesState: UPDATES_AT_REST,
      manualStatus: 'idle',
      foundLabel: null,
      release: null,
      releaseCheckFailed: false,
      compatibility: null,
      ...inputs,
    },
    i18n.getFixedT('en'),
  );

const refused = (closeReason: string) =>
  ({ phase: 'blocked', reason: 'version_unsupported', closeReason }) as const;
const newer = { version: '1.10.0', platforms: { android: {} } };
const current = 'Current version: v1.9.0';

test.each<[Partial<AppUpdateInputs>, string, string, 'dot' | 'dot and installer' | 'nothing']>([
  [{ release: newer }, 'Update Available', 'App version v1.10.0 is', 'dot and installer'],
  [{ release: newer, os: 'ios' }, 'v1.9.0', current, 'nothing'],
  [{ release: { version: '2.0.0', platforms: {} } }, 'v1.9.0', current, 'nothing'],
  [
    { release: { version: '2.0.0', platforms: { android: { version: 'v1.9' } } } },
    'v1.9.0',
    current,
    'nothing',
  ],
  [{ release: { ...newer, version: '2.0.0-beta' } }, 'v1.9.0', current, 'nothing'],
  [
    { release: newer, manualStatus: 'downloaded' },
    'Update Available',
    'App version',
    'dot and installer',
  ],
  [
    { compatibility: refused('APP_BUILD_TOO_OLD') },
    'Update Required',
    'to the latest version',
    'dot and installer',
  ],
  [
    { compatibility: refused('app_build_too_old'), release: newer, os: 'ios' },
    'Update Required',
    'to the latest version',
    'dot and installer',
  ],
  [
    { compatibility: refused('app_build_too_old'), release: { ...newer, version: '1.9.0' } },
    'Update Required',
    'to the latest version',
    'dot and installer',
  ],
  [{ compatibility: refused('epoch') }, 'Preparing Update', 'cannot connect', 'dot'],
  [
    { compatibility: refused('epoch'), manualStatus: 'downloading' },
    'Preparing Update',
    'cannot connect',
    'dot',
  ],
  [
    { compatibility: refused('epoch'), manualStatus: 'not-available', releaseCheckFailed: true },
    'Update Required',
    'to the latest version',
    'dot and installer',
  ],
  [
    { compatibility: refused('epoch'), updatesState: { ...UPDATES_AT_REST, checked: true } },
    'Update Required',
    'to the latest version',
    'dot and installer',
  ],
  [
    { compatibility: refused('epoch'), supported: false, release: newer },
    'Update Required',
    'to v1.10.0',
    'dot and installer',
  ],
  [
    { compatibility: refused('epoch'), manualStatus: 'error' },
    'Update Required',
    'check failed',
    'dot',
  ],
  [
    { compatibility: refused('epoch'), manualStatus: 'downloaded' },
    'Restart to Apply',
    'A compatibility update is ready',
    'dot',
  ],
  [{ supported: false }, 'v1.9.0', 'unavailable in this environment', 'nothing'],
  [{ manualStatus: 'not-available' }, 'v1.9.0', 'v1.9.0 is up to date', 'nothing'],
  [
    { manualStatus: 'not-available', releaseCheckFailed: true },
    'v1.9.0',
    'could not be checked',
    'nothing',
  ],
  [
    {
      updatesState: {
        ...UPDATES_AT_REST,
        available: true,
        availableManifest: { deliveryVersion: '2.1' },
      },
    },
    'v1.9.0',
    'Version v2.1 is available',
    'nothing',
  ],
])(
  'for %j the row shows "%s" and the message "%s", with %s',
  (inputs, rowValueLabel, message, shown) => {
    expect(stateWith(inputs)).toMatchObject({
      rowValueLabel,
      message: expect.stringContaining(message),
      hasUpdateBadge: shown !== 'nothing',
      offersInstaller: shown === 'dot and installer',
    });
  },
);

describe('the updater', () => {
  const service = vi.fn<typeof fetch>();

  /** An `Updates` object with an update. The download ends when the test calls `endDownload`. */
  function scriptedUpdates() {
    const live = createStore(() => UPDATES_AT_REST);
    let finish = (_: UpdateAnswer | Promise<never>) => {};
    return {
      ...readable(live),
      enabled: true,
      check: vi.fn(async () => {
        live.setState({ available: true, failed: false });
        return { found: true };
      }),
      fetch: vi.fn(() => {
        live.setState({ downloading: true, progress: 0.425 });
        return new Promise<UpdateAnswer>((resolve) => {
          finish = resolve;
        });
      }),
      reload: vi.fn(async () => {}),
      async endDownload(failed: boolean) {
        live.setState({ downloading: false, pending: !failed, failed });
        finish(failed ? Promise.reject(new Error('Bad signature')) : { found: true });
        await vi.advanceTimersByTimeAsync(0);
      },
    };
  }

  function startUpdater(updates: ReturnType<typeof scriptedUpdates>) {
    const updater = createAppUpdater(updates);
    updater.start();
    const shown = () => stateWith({ ...updater.getState(), updatesState: updates.getState() });
    return { ...updater, shown };
  }

  beforeEach(() => {
    vi.useFakeTimers();
    vi.stubGlobal('fetch', service);
    service.mockReset().mockImplementation(async () => Response.json({ version: '1.9.0' }));
    useNativeRelease.setState({ release: null });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  test('checks once for all updaters, downloads the update and restarts once', async () => {
    const updates = scriptedUpdates();
    startUpdater(updates).stop();
    await vi.advanceTimersByTimeAsync(1000);
    const bar = startUpdater(updates);
    await vi.advanceTimersByTimeAsync(1000);
    const tab = startUpdater(updates);
    await vi.advanceTimersByTimeAsync(2499);
    expect(updates.check).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(tab.shown().message).toBe('Downloading in the background: 43%.');

    await updates.endDownload(false);
    await vi.advanceTimersByTimeAsync(60_000);
    for (const { shown } of [bar, tab]) {
      expect(shown()).toMatchObject({ rowValueLabel: 'Restart to Apply', hasUpdateBadge: false });
    }
    // The restart waits for writes that have begun.
    void withWrite(() => delay(100));
    const restarts = Promise.all([tab.restart(), tab.restart()]);
    await vi.advanceTimersByTimeAsync(99);
    expect(updates.reload).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1001);
    await restarts;
    for (const call of [updates.check, updates.fetch, updates.reload, service]) {
      expect(call).toHaveBeenCalledOnce();
    }
  });

  test('restarts even if a write never ends', async () => {
    const updates = scriptedUpdates();
    const { restart } = startUpdater(updates);
    void withWrite(() => delay(60_000));
    void restart();
    await vi.advanceTimersByTimeAsync(30_000);
    expect(updates.reload).toHaveBeenCalledOnce();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(updates.reload).toHaveBeenCalledOnce();
  });

  test('checks again on the next tab after a failed check', async () => {
    const updates = scriptedUpdates();
    updates.check.mockRejectedValueOnce(new Error('offline'));
    const first = startUpdater(updates);
    await vi.advanceTimersByTimeAsync(3500);
    expect(first.shown().status).toBe('error');

    startUpdater(updates);
    await vi.advanceTimersByTimeAsync(3500);
    expect(updates.fetch).toHaveBeenCalledOnce();
  });

  test('checks once more when the service refuses this version, and then not again', async () => {
    const updates = scriptedUpdates();
    updates.check.mockResolvedValue({ found: false });
    const [bar, tab] = [startUpdater(updates), startUpdater(updates)];
    await vi.advanceTimersByTimeAsync(3500);
    for (const { checkAfterRefusal } of [bar, tab, bar]) checkAfterRefusal();
    await vi.advanceTimersByTimeAsync(0);
    expect([updates.check, service].map((call) => call.mock.calls.length)).toEqual([2, 2]);
  });

  test('does not check automatically after the check for a refusal', async () => {
    const updates = scriptedUpdates();
    updates.check.mockResolvedValue({ found: false });
    startUpdater(updates).checkAfterRefusal();
    await vi.advanceTimersByTimeAsync(3500);
    expect(updates.check).toHaveBeenCalledOnce();
  });

  test('says that a download has failed although the update is still available', async () => {
    const updates = scriptedUpdates();
    const tab = startUpdater(updates);
    await vi.advanceTimersByTimeAsync(3500);
    await updates.endDownload(true);
    expect(tab.shown().status).toBe('error');

    void tab.check();
    await vi.advanceTimersByTimeAsync(0);
    await updates.endDownload(false);
    expect(tab.shown().status).toBe('downloaded');
  });

  test('gives up a release request that hangs, and sends a new one at the next check', async () => {
    const tab = createAppUpdater({ ...scriptedUpdates(), enabled: false });
    service.mockReturnValueOnce(new Promise(() => {}));
    void tab.check();
    await vi.advanceTimersByTimeAsync(15_000);
    expect(tab.getState().releaseCheckFailed).toBe(true);

    await tab.check();
    service.mockResolvedValueOnce(Response.json(newer));
    await tab.check();
    service.mockResolvedValueOnce(new Response('', { status: 503 }));
    await tab.check();
    expect(useNativeRelease.getState().release).toEqual(newer);
  });
});

import { createStore } from 'zustand/vanilla';
import { singleFlight } from '@/model/async/singleFlight';
import { readable } from '@/model/screen/screenModel';
import { os } from '@/platform/os';
import { surface } from '@/platform/surface';
import type { Updates } from '@/platform/updates/types';
import { restartBetweenWrites } from '@/storage/database/database';
import { fetchNativeRelease } from './nativeRelease';
import { getOtaUpdateVersionLabel } from './versionLabels';

/**
 * What this updater has found and downloaded. The state of `Updates` also includes the work of other
 * updaters.
 */
export interface AppUpdaterState {
  manualStatus: 'idle' | 'checking' | 'downloading' | 'downloaded' | 'not-available' | 'error';
  foundLabel: string | null;
  releaseCheckFailed: boolean;
}

/** The automatic check waits this long, because the app has more urgent requests at its start. */
const AUTO_CHECK_DELAY_MS = 3500;

/**
 * Each tab bar has an updater, and so have the settings. These sets let only one of them check
 * automatically.
 */
const checkedAutomatically = new WeakSet<Updates>();
const checkedAfterRefusal = new WeakSet<Updates>();

/** Looks for an update over the air, and downloads it. Also looks for a newer installer. */
export function createAppUpdater(updates: Updates) {
  const store = createStore<AppUpdaterState>()(() => ({
    manualStatus: 'idle',
    foundLabel: null,
    releaseCheckFailed: false,
  }));
  const { setState } = store;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const checkOverTheAir = singleFlight(async () => {
    if (!updates.enabled) return;
    setState({ manualStatus: 'checking' });
    try {
      const offered = await updates.check().catch((error) => {
        // After a failed check, the updater of the next tab bar that opens checks again. A failed download is
        // not repeated automatically, because it may be large.
        checkedAutomatically.delete(updates);
        throw error;
      });
      if (!offered.found) return setState({ manualStatus: 'not-available' });
      const foundLabel = getOtaUpdateVersionLabel(offered.manifest);
      setState({ manualStatus: 'downloading', foundLabel });
      const { found } = await updates.fetch();
      setState({ manualStatus: found ? 'downloaded' : 'not-available' });
    } catch {
      setState({ manualStatus: 'error' });
    }
  });

  async function checkRelease(force: boolean): Promise<void> {
    // The service has installers only for Android phones.
    if (os !== 'android' || surface !== 'phone') return;
    setState({ releaseCheckFailed: false });
    await fetchNativeRelease(force).catch(() => setState({ releaseCheckFailed: true }));
  }

  function checkAutomatically(): void {
    void checkRelease(false);
    if (checkedAutomatically.has(updates)) return;
    checkedAutomatically.add(updates);
    void checkOverTheAir();
  }

  async function check(): Promise<void> {
    await Promise.all([checkOverTheAir(), checkRelease(true)]);
  }

  return {
    ...readable(store),
    start() {
      timer = setTimeout(checkAutomatically, AUTO_CHECK_DELAY_MS);
    },
    stop: () => clearTimeout(timer),
    check,
    /**
     * Checks once more when the service refuses this version, because an earlier check may be out of date.
     */
    checkAfterRefusal(): void {
      if (checkedAfterRefusal.has(updates)) return;
      checkedAfterRefusal.add(updates);
      checkedAutomatically.add(updates);
      void check();
    },
    /** Restarts the app with the downloaded update. If this fails, the person can try again. */
    restart: singleFlight(async () => {
      if (!updates.enabled) return;
      await restartBetweenWrites(updates.reload).catch((error) => console.warn('[updates]', error));
    }),
  };
}

import { isDeepStrictEqual } from 'node:util';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core';
import { makeMicrophone } from './microphone';

export interface BrowserOptions {
  scale?: number;
  scrollBars?: boolean;
  /** Set for measurements: the app then runs at full speed, even if it starts later. */
  isMeasured?: boolean;
}

/** A device with empty storage, and a page in it. */
export interface Device {
  page: Page;
  close(): Promise<unknown>;
}

/**
 * Starts a browser. Its own profile is stored on disk and keeps compiled scripts. In a private window the
 * app starts slower by a third, so `openDevice` uses the profile where it can.
 */
async function launch(
  executablePath: string,
  { scale = 1, scrollBars, isMeasured }: BrowserOptions,
  usual: BrowserContextOptions,
) {
  const microphone = await makeMicrophone();
  const profile = await chromium.launchPersistentContext('', {
    ...usual,
    executablePath,
    ignoreDefaultArgs: scrollBars ? ['--hide-scrollbars'] : [],
    args: [
      ...microphone.args,
      // Sets the scale for the whole browser, because a frame in its own process ignores the scale of its
      // window.
      `--force-device-scale-factor=${scale}`,
      // A headless Chromium isolates frames only on request. Without that, a frozen conversation would
      // freeze the app.
      '--site-per-process',
      // Switches the optimising compiler off. It would compile SQLite a second time, and a journey is too
      // short to gain from that.
      ...(isMeasured ? [] : ['--js-flags=--liftoff-only']),
    ],
  });
  const browser = profile.browser() as Browser;
  /** Always false for measurements, which need a browser that has compiled and cached nothing yet. */
  let isProfileFree = !isMeasured;

  /**
   * Opens the profile if no other device uses it, and if the device has the usual settings and only one
   * origin. Otherwise, opens a private window.
   */
  async function openDevice(options: BrowserContextOptions, origin?: string): Promise<Device> {
    const [page] = profile.pages();
    if (!page || !origin || !isProfileFree || !isDeepStrictEqual(options, usual)) {
      const context = await browser.newContext(options);
      return { page: await context.newPage(), close: () => context.close() };
    }
    isProfileFree = false;
    const close = () =>
      resetProfile(profile, origin).then(() => {
        isProfileFree = true;
      });
    return { page, close };
  }

  async function end() {
    await profile.close();
    await microphone.remove();
  }
  return { browser, openDevice, end };
}

/** Deletes everything that a test may have done to the profile, and leaves one new page in it. */
async function resetProfile(profile: BrowserContext, origin: string): Promise<void> {
  await profile.unrouteAll({ behavior: 'ignoreErrors' });
  await profile.setOffline(false);
  // A new page comes first, because the browser would close with its last page.
  const next = await profile.newPage();
  await Promise.all(profile.pages().map((page) => page !== next && page.close()));
  await profile.clearCookies();
  const tools = await profile.newCDPSession(next);
  await tools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await tools.detach();
}

const browsers = new Map<string, { launched: ReturnType<typeof launch>; stages: number }>();

/**
 * The surfaces of one test file share a browser, because starting one takes about as long as starting
 * the app.
 */
export async function joinBrowser(
  executablePath: string,
  looks: BrowserOptions,
  usual: BrowserContextOptions,
) {
  const key = JSON.stringify(looks);
  const shared = browsers.get(key) ?? { launched: launch(executablePath, looks, usual), stages: 0 };
  browsers.set(key, shared);
  shared.stages += 1;
  const { browser, openDevice, end } = await shared.launched;
  async function leave() {
    shared.stages -= 1;
    if (shared.stages > 0) return;
    browsers.delete(key);
    await end();
  }
  return { browser, openDevice, leave };
}

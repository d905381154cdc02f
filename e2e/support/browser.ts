import { isDeepStrictEqual } from 'node:util';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core';
import { makeMicrophone } from './microphone';

export interface Looks {
  scale?: number;
  scrollBars?: boolean;
  /** For measurements: the app has to run fast, even if the start takes longer. */
  isMeasured?: boolean;
}

/** A device with empty storage, and a page in it. */
export interface Device {
  page: Page;
  close(): Promise<unknown>;
}

/**
 * Only the browser's own profile is stored on disk and keeps compiled scripts. A private one simulates
 * files in the browser's main process, and starting the app in it costs a third more.
 */
async function launch(
  executablePath: string,
  { scale = 1, scrollBars, isMeasured }: Looks,
  usual: BrowserContextOptions,
) {
  const microphone = await makeMicrophone();
  const profile = await chromium.launchPersistentContext('', {
    ...usual,
    executablePath,
    ignoreDefaultArgs: scrollBars ? ['--hide-scrollbars'] : [],
    args: [
      ...microphone.args,
      // A frame in its own process uses the browser's scale, whatever its window has.
      `--force-device-scale-factor=${scale}`,
      // A headless Chromium isolates frames only on request. Without that, a frozen conversation would
      // freeze the app.
      '--site-per-process',
      // Without the optimising compiler. A journey is too short to profit from compiling SQLite a
      // second time.
      ...(isMeasured ? [] : ['--js-flags=--liftoff-only']),
    ],
  });
  const browser = profile.browser() as Browser;
  /** For measurements the profile isn't used, so that nothing is compiled or cached before. */
  let isProfileFree = !isMeasured;

  /**
   * The profile is used by one device at a time, if that device has the usual settings and only one
   * origin. All other devices are private.
   */
  async function openDevice(options: BrowserContextOptions, origin?: string): Promise<Device> {
    const [page] = profile.pages();
    if (!page || !origin || !isProfileFree || !isDeepStrictEqual(options, usual)) {
      const context = await browser.newContext(options);
      return { page: await context.newPage(), close: () => context.close() };
    }
    isProfileFree = false;
    const close = () =>
      empty(profile, origin).then(() => {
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
async function empty(profile: BrowserContext, origin: string): Promise<void> {
  await profile.unrouteAll({ behavior: 'ignoreErrors' });
  await profile.setOffline(false);
  // The browser would end with its last page.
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
  looks: Looks,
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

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
  /** Its speed matters more than what it costs to get there. */
  isMeasured?: boolean;
}

/** Storage that nobody has written to yet, and a page in it. */
export interface Device {
  page: Page;
  close(): Promise<unknown>;
}

/**
 * Only the browser's own profile lies on disk and keeps compiled scripts. A private one imitates files in
 * the browser's main process, and starts the app at a third more work.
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
      // A frame in a process of its own is drawn at the browser's scale, whatever its window has.
      `--force-device-scale-factor=${scale}`,
      // Without a window, Chromium isolates frames only on request. A frozen conversation would freeze the app.
      '--site-per-process',
      // A journey is over before it pays to compile SQLite a second time, for speed.
      ...(isMeasured ? [] : ['--js-flags=--liftoff-only']),
    ],
  });
  const browser = profile.browser() as Browser;
  /** A measurement is to find the same browser each time: nothing compiled, and nothing cached. */
  let isProfileFree = !isMeasured;

  /**
   * One device at a time has the profile: one that is like most, and writes only to a known origin. The
   * others are private.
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

/** Takes back all that a test may have done to the profile, and leaves one new page in it. */
async function empty(profile: BrowserContext, origin: string): Promise<void> {
  await profile.unrouteAll({ behavior: 'ignoreErrors' });
  await profile.setOffline(false);
  // The browser ends with its last page.
  const next = await profile.newPage();
  await Promise.all(profile.pages().map((page) => page !== next && page.close()));
  await profile.clearCookies();
  const tools = await profile.newCDPSession(next);
  await tools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await tools.detach();
}

const browsers = new Map<string, { launched: ReturnType<typeof launch>; stages: number }>();

/** The surfaces of one file share a browser: its start costs about as much as one of the app's. */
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

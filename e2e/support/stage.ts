import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { BrowserContextOptions, Page } from 'playwright-core';
import type { Surface } from '@/platform/surface';
import { type LocalService, startLocalService } from '../../local-service/server';
import { type Device, joinBrowser, type Looks } from './browser';
import { watchMicrophone } from './microphone';
import { serveFolder } from './serveFolder';

export interface Opening {
  path?: string;
  language?: 'zh' | 'en';
  theme?: 'light' | 'dark' | 'system';
  /** The colour scheme of the device. */
  systemTheme?: 'light' | 'dark';
  width?: number;
  height?: number;
  /** Pixels to a point. */
  scale?: number;
  /** Kept by the device from an earlier run. */
  stored?: Record<string, string>;
  signedIn?: boolean;
  demo?: boolean;
  /** The demo's texts are in the app's language; otherwise in Chinese. */
  demoFollowsLanguage?: boolean;
  /** The person has allowed the microphone, and hums into it. Otherwise a request is refused. */
  microphone?: boolean;
  /** A private window, whose files can be taken from the app while it writes. */
  isPrivate?: boolean;
  /** That of another device of the same test. */
  service?: LocalService;
  /** Prepares service and browser before the app asks its first question. */
  arrange?(control: LocalService['control'], page: Page): unknown;
}

const windows: Record<Surface, { width: number; height: number }> = {
  phone: { width: 390, height: 844 },
  desktop: { width: 1280, height: 800 },
  browser: { width: 1280, height: 800 },
};

export const bundleOf = (surface: Surface) =>
  fileURLToPath(new URL(`../../dist/${surface}`, import.meta.url));

export type Stage = Awaited<ReturnType<typeof openStage>>;

/** What a device is like unless a test asks for another one. */
const usualDevice = (surface: Surface): BrowserContextOptions => ({
  viewport: windows[surface],
  colorScheme: 'light',
  permissions: ['clipboard-read', 'clipboard-write'],
});

/** A browser, and a server with the built app of one surface: for journeys and for pictures. */
export async function openStage(surface: Surface, executablePath: string, looks: Looks = {}) {
  const usual = usualDevice(surface);
  const { browser, openDevice, leave } = await joinBrowser(executablePath, looks, usual);
  const server = await serveFolder(bundleOf(surface));
  const devices: { device: Device; service?: LocalService }[] = [];
  /** What the apps have thrown and nobody has caught. */
  const uncaught: string[] = [];

  /** The app on a new device, with a fresh service behind it unless it is given one. */
  async function openApp(opening: Opening = {}) {
    const { path = '/', language, theme } = opening;
    const { width = windows[surface].width, height = windows[surface].height } = opening;
    const service =
      opening.service ??
      (await startLocalService({
        demo: opening.demo,
        ...(opening.demoFollowsLanguage && { language }),
        control: true,
        ...(surface === 'browser' && { webApp: server.url }),
      }));
    const device = await openDevice(
      {
        ...usual,
        viewport: { width, height },
        ...(opening.scale && { deviceScaleFactor: opening.scale }),
        ...(opening.systemTheme && { colorScheme: opening.systemTheme }),
        ...(opening.microphone && { permissions: [...(usual.permissions ?? []), 'microphone'] }),
      },
      // Guests have no database. Some get an old browser, which a profile would still be for the next.
      surface === 'browser' || opening.isPrivate ? undefined : server.url,
    );
    devices.push({ device, service: opening.service ? undefined : service });
    const { page } = device;
    await page.context().addCookies([
      { name: 'servicePort', value: `${service.port}`, domain: 'localhost', path: '/registry' },
      // The public pages keep their language in a cookie, the app in a document.
      ...(language
        ? [{ name: 'vantorel_language_v2', value: language, domain: 'localhost', path: '/' }]
        : []),
    ]);

    const stored: Record<string, string> = {
      'vantorel:server': JSON.stringify({
        // A guest is known by cookies, which go only to a host of the page's own name.
        resolvedUrl: surface === 'browser' ? `http://localhost:${service.port}` : service.url,
        region: 'cn',
        detectedAt: Date.now(),
        source: 'timezone',
      }),
      ...(language && { lang: language }),
      ...(theme && { 'vantorel:theme': theme }),
      ...(opening.signedIn && { vantorel_auth: JSON.stringify(service.control.signIn()) }),
      ...opening.stored,
    };
    // Only at the first opening: what the app changes afterwards has to survive a reload.
    await page.addInitScript((documents) => {
      if (window !== top || localStorage.getItem('vantorel:server')) return;
      for (const [key, value] of Object.entries(documents)) localStorage.setItem(key, value);
    }, stored);

    page.on('pageerror', ({ stack }) => {
      // Only the app's own script: not SQLite's worker, nor a hostile page inside the app.
      if (stack?.includes('/js/web/entry-')) uncaught.push(stack);
    });
    page.setDefaultTimeout(30_000);
    // Reading the whole app takes a busy machine longer than any step inside it.
    page.setDefaultNavigationTimeout(40_000);
    await watchMicrophone(page);
    await opening.arrange?.(service.control, page);
    await page.goto(server.url + path);
    return { page, service, control: service.control, url: server.url };
  }

  async function closeApps() {
    for (const { device, service } of devices.splice(0).reverse()) {
      // A busy browser may not answer for long; it takes its pages along at the end.
      await Promise.race([device.close(), pause(20_000, undefined, { ref: false })]);
      await service?.close();
    }
  }

  async function close() {
    await closeApps();
    await leave();
    await server.close();
  }

  return { browser, uncaught, openApp, closeApps, close };
}

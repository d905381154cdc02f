import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { BrowserContextOptions, Page } from 'playwright-core';
import type { Language } from '@/model/text/language';
import type { Surface } from '@/platform/surface';
import { type LocalService, startLocalService } from '../../local-service/server';
import { type BrowserOptions, type Device, joinBrowser } from './browser';
import { watchMicrophone } from './microphone';
import { serveFolder } from './serveFolder';

export interface Opening {
  path?: string;
  language?: Language;
  theme?: 'light' | 'dark' | 'system';
  /** The colour scheme of the device. */
  systemTheme?: 'light' | 'dark';
  width?: number;
  height?: number;
  /** Device pixels for each point. */
  scale?: number;
  /** Documents that the device has stored in an earlier run. */
  stored?: Record<string, string>;
  signedIn?: boolean;
  demo?: boolean;
  /** If true, the demo's texts are in the app's language. Otherwise, they are in Chinese. */
  demoFollowsLanguage?: boolean;
  /**
   * If true, the person allows the microphone and hums into it. If not, access to the microphone is refused.
   */
  microphone?: boolean;
  /**
   * If true, the app runs in a private window. The browser may delete the window's files while the app writes
   * them.
   */
  isPrivate?: boolean;
  /** Given if the device uses the same service as another device of the test. */
  service?: LocalService;
  /** Prepares service and browser before the app's first request. */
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

/** The device that a test gets if it asks for no other settings. */
const usualDevice = (surface: Surface): BrowserContextOptions => ({
  viewport: windows[surface],
  colorScheme: 'light',
  permissions: ['clipboard-read', 'clipboard-write'],
});

/**
 * Starts a browser, and a server with the built app of one surface. Used by journeys and for
 * screenshots.
 */
export async function openStage(
  surface: Surface,
  executablePath: string,
  browserOptions: BrowserOptions = {},
) {
  const usual = usualDevice(surface);
  const { browser, openDevice, leave } = await joinBrowser(executablePath, browserOptions, usual);
  const server = await serveFolder(bundleOf(surface));
  /** All devices, each with its service if the service was started for this device. */
  const devices: { device: Device; service?: LocalService }[] = [];
  const uncaught: string[] = [];

  /** Opens the app on a new device. If `opening` names no service, a new one is started. */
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
      // A device for which an address is given may use the browser's own profile, one device after the other.
      // Guests never use this profile: some tests remove functions from a guest's browser, and the next
      // device would lack them too.
      surface === 'browser' || opening.isPrivate ? undefined : server.url,
    );
    devices.push({ device, service: opening.service ? undefined : service });
    const { page } = device;
    await page.context().addCookies([
      { name: 'servicePort', value: `${service.port}`, domain: 'localhost', path: '/registry' },
      // The public pages store their language in a cookie, the app in a document.
      ...(language
        ? [{ name: 'vantorel_language_v2', value: language, domain: 'localhost', path: '/' }]
        : []),
    ]);

    const stored: Record<string, string> = {
      'vantorel:server': JSON.stringify({
        // The service recognises guests by cookies. The browser sends these only to the page's own host, so
        // the service's address must begin with "localhost" too.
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
    // The documents are stored only once, because the app's later changes must survive a reload.
    await page.addInitScript((documents) => {
      if (window !== top || localStorage.getItem('vantorel:server')) return;
      for (const [key, value] of Object.entries(documents)) localStorage.setItem(key, value);
    }, stored);

    page.on('pageerror', ({ stack }) => {
      // Only errors of the app's own script count, not those of SQLite's worker or of a hostile page
      // inside the app.
      if (stack?.includes('/js/web/entry-')) uncaught.push(stack);
    });
    page.setDefaultTimeout(30_000);
    // On a busy computer, loading the app takes longer than any step inside the app.
    page.setDefaultNavigationTimeout(40_000);
    await watchMicrophone(page);
    await opening.arrange?.(service.control, page);
    await page.goto(server.url + path);
    return { page, service, control: service.control, url: server.url };
  }

  async function closeApps() {
    for (const { device, service } of devices.splice(0).reverse()) {
      // Don't wait longer than 20 s for a busy browser. The browser closes all its pages at the end anyway.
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

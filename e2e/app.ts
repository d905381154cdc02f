import { fileURLToPath } from 'node:url';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll } from 'vitest';
import { type LocalService, startLocalService } from '../local-service/server';
import { serveFolder } from './serveFolder';

interface Opening {
  path?: string;
  language?: 'zh' | 'en';
  theme?: 'light' | 'dark' | 'system';
  /** The colour scheme of the phone. */
  systemTheme?: 'light' | 'dark';
  width?: number;
  /** Kept by the phone from an earlier run. */
  stored?: Record<string, string>;
  signedIn?: boolean;
  demo?: boolean;
  /** That of another device of the same test. */
  service?: LocalService;
  /** Prepares service and browser before the app asks its first question. */
  arrange?(control: LocalService['control'], page: Page): unknown;
}

export const bundle = fileURLToPath(new URL('../dist/phone', import.meta.url));
export const chromiumPath = process.env.CHROMIUM_PATH ?? '/usr/bin/chromium';

/** A browser at a phone's size with the built app, and a fresh service behind each test. */
export function phoneApp() {
  let browser: Browser;
  let server: Awaited<ReturnType<typeof serveFolder>>;
  const open: { context: BrowserContext; service?: LocalService }[] = [];

  beforeAll(async () => {
    server = await serveFolder(bundle);
    browser = await chromium.launch({
      executablePath: chromiumPath,
    });
  });
  afterAll(async () => {
    await browser?.close();
    await server?.close();
  });
  afterEach(async () => {
    for (const { context, service } of open.splice(0).reverse()) {
      await context.close();
      await service?.close();
    }
  });

  return async function openApp(opening: Opening = {}) {
    const { path = '/', language, theme, width = 390 } = opening;
    const service =
      opening.service ?? (await startLocalService({ demo: opening.demo, control: true }));
    const context = await browser.newContext({
      viewport: { width, height: 844 },
      colorScheme: opening.systemTheme ?? 'light',
      permissions: ['clipboard-read', 'clipboard-write'],
    });
    open.push({ context, service: opening.service ? undefined : service });

    const stored: Record<string, string> = {
      'vantorel:server': JSON.stringify({
        resolvedUrl: service.url,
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
    await context.addInitScript((documents) => {
      if (localStorage.getItem('vantorel:server')) return;
      for (const [key, value] of Object.entries(documents)) localStorage.setItem(key, value);
    }, stored);

    const page = await context.newPage();
    page.setDefaultTimeout(10_000);
    await opening.arrange?.(service.control, page);
    await page.goto(server.url + path);
    return { page, service, control: service.control, url: server.url };
  };
}

/** The element with a test id. */
export const at = (page: Page, id: string) => page.getByTestId(id).filter({ visible: true });

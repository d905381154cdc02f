import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import type { Surface } from '@/platform/surface';
import { findChromium } from '../../scripts/lib/chromium.mjs';
import type { BrowserOptions } from './browser';
import { type Opening, openStage, type Stage } from './stage';

export const chromiumPath = findChromium() ?? '/usr/bin/chromium';

/** A browser with the built app of one surface. Each test gets a new service. */
export function surfaceApp(surface: Surface, looks?: BrowserOptions) {
  let stage: Stage;
  beforeAll(async () => {
    stage = await openStage(surface, chromiumPath, looks);
  });
  afterEach(async () => {
    const uncaught = stage?.uncaught.splice(0);
    await stage?.closeApps();
    // Errors that happen while an app is being closed don't count.
    stage?.uncaught.splice(0);
    // A browser continues after an uncaught error, but a phone would have closed the app.
    expect(uncaught).toEqual([]);
  });
  afterAll(() => stage?.close());
  return (opening?: Opening) => stage.openApp(opening);
}

export const phoneApp = () => surfaceApp('phone');

/** The visible elements with this test id. */
export const at = (page: Page, id: string) => page.getByTestId(id).filter({ visible: true });

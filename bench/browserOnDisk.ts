import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { Surface } from '@/platform/surface';
import { chromiumPath } from '../e2e/support/app';
import { serveFolder } from '../e2e/support/serveFolder';
import { bundleOf } from '../e2e/support/stage';

export function temporaryDirectory(): string {
  const directory = mkdtempSync(join(tmpdir(), 'bench-'));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  return directory;
}

/**
 * Opens a browser that stores its profile on disk, as a person's browser does. A private window only
 * simulates files, and writing takes 15 times as long there.
 */
export async function browserOnDisk(surface: Surface = 'phone') {
  const server = await serveFolder(bundleOf(surface));
  const browser = await chromium.launchPersistentContext(temporaryDirectory(), {
    executablePath: chromiumPath,
  });
  onTestFinished(async () => {
    await browser.close();
    await server.close();
  });
  return { page: await browser.newPage(), url: server.url };
}

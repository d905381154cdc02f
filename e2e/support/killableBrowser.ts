import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright-core';
import { chromiumPath } from './app';

/** Starts a browser whose profile is in `folder`. The browser runs until it is closed or killed. */
export async function startKillableBrowser(folder: string) {
  const program = spawn(
    chromiumPath,
    [
      '--headless',
      '--no-sandbox',
      '--no-first-run',
      '--remote-debugging-port=0',
      `--user-data-dir=${folder}`,
    ],
    // With `detached`, all processes of the browser form a group, which can be killed together.
    { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
  );
  const ended = once(program, 'exit');
  let address: string | undefined;
  for await (const line of createInterface(program.stderr)) {
    address = /DevTools listening on (\S+)/.exec(line)?.[1];
    if (address) break;
  }
  if (!address) throw new Error('The browser did not start.');
  // A browser whose further messages nobody reads would wait for a reader.
  program.stderr.resume();
  const browser = await chromium.connectOverCDP(address);
  const context = browser.contexts()[0] ?? (await browser.newContext());
  const page = context.pages()[0] ?? (await context.newPage());
  await page.setViewportSize({ width: 390, height: 844 });

  return {
    page,
    /** Ends the browser as a person does, so that it writes everything to the disk. */
    async close(): Promise<void> {
      const session = await browser.newBrowserCDPSession();
      await session.send('Browser.close');
      await ended;
    },
    async kill(): Promise<void> {
      const isRunning = program.exitCode === null && program.signalCode === null;
      if (program.pid && isRunning) process.kill(-program.pid, 'SIGKILL');
      await ended;
    },
  };
}

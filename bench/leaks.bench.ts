import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { at, phoneApp } from '../e2e/support/app';
import { pressFileBrowser } from '../e2e/support/chatWithFiles';
import { CONSENTED, transcript } from '../e2e/support/conversation';
import { goBack } from '../e2e/support/shell';
import { type Measurement, report } from './report';

const openApp = phoneApp();
/** The number of visits before the first count. They fill caches, which are no leak. */
const WARM_UP = 10;
const VISITS = 100;

declare global {
  var pendingTimers: Set<unknown> | undefined;
}

/** Records the page's timers that have neither ended nor been cleared. */
function countTimers(): void {
  const pending = new Set<number | undefined>();
  globalThis.pendingTimers = pending;
  const { setTimeout, setInterval, clearTimeout } = window;
  const remember = (timer: number) => {
    pending.add(timer);
    return timer;
  };
  const clear = (timer?: number) => {
    pending.delete(timer);
    clearTimeout(timer);
  };
  Object.assign(window, {
    setTimeout(work: (...args: unknown[]) => void, ms?: number, ...args: unknown[]) {
      const timer = setTimeout(() => {
        pending.delete(timer);
        work(...args);
      }, ms);
      return remember(timer);
    },
    setInterval: (work: () => void, ms?: number) => remember(setInterval(work, ms)),
    clearTimeout: clear,
    clearInterval: clear,
  });
}

/**
 * Returns a function that counts what the page keeps in memory. Call that function when the visited screen
 * has closed.
 */
async function createCounter(page: Page) {
  const tools = await page.context().newCDPSession(page);
  await tools.send('Performance.enable');

  /**
   * The number of screens and tasks that use a machine. The app doesn't export this number, so the function
   * looks for the channels of `sync/relay/machineChannels.ts` in all maps of the page.
   */
  async function countMachineUsers(): Promise<number> {
    const { result } = await tools.send('Runtime.evaluate', { expression: 'Map.prototype' });
    const prototypeObjectId = result.objectId ?? '';
    const { objects } = await tools.send('Runtime.queryObjects', { prototypeObjectId });
    const counted = await tools.send('Runtime.callFunctionOn', {
      objectId: objects.objectId,
      functionDeclaration: `function () {
        const values = this.flatMap((map) => [...map.values()]);
        const channels = values.filter((value) => value?.handlers && value.users !== undefined);
        if (channels.length === 0) throw new Error('No map of the page contains a machine channel');
        return channels.reduce((sum, { users }) => sum + users, 0);
      }`,
      returnByValue: true,
    });
    await tools.send('Runtime.releaseObject', { objectId: objects.objectId ?? '' });
    if (counted.exceptionDetails) throw new Error(counted.exceptionDetails.exception?.description);
    return counted.result.value;
  }

  return async () => {
    await page.waitForTimeout(1500);
    const machineUsers = await countMachineUsers();
    for (const _ of [1, 2, 3]) await tools.send('HeapProfiler.collectGarbage');
    const { metrics } = await tools.send('Performance.getMetrics');
    const metric = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
    return {
      listeners: metric('JSEventListeners'),
      timers: await page.evaluate(() => globalThis.pendingTimers?.size ?? 0),
      'machine users': machineUsers,
      frames: page.frames().length,
      elements: metric('Nodes'),
      'MB of heap': metric('JSHeapUsedSize') / 1e6,
    };
  };
}

/** The counts of an idle page differ by up to this much. */
const TOLERANCE = {
  listeners: 5,
  timers: 3,
  'machine users': 0,
  frames: 0,
  elements: 50,
  'MB of heap': 3,
};
const KINDS = Object.keys(TOLERANCE) as (keyof typeof TOLERANCE)[];

test('visits to files, chats and rooms leave nothing in memory', async () => {
  const { page } = await openApp({
    path: '/chat/sess_signups',
    language: 'en',
    signedIn: true,
    demo: true,
    stored: CONSENTED,
    arrange: (_, page) => page.addInitScript(countTimers),
  });
  const count = await createCounter(page);
  const back = (inside: string) => at(page, inside).getByRole('button', { name: 'Back' }).click();

  async function measure(what: string, visit: () => Promise<void>): Promise<Measurement> {
    for (let round = 0; round < WARM_UP; round++) await visit();
    const before = await count();
    for (let round = 0; round < VISITS; round++) await visit();
    const after = await count();
    const left = KINDS.map((kind) => ({ kind, more: after[kind] - before[kind] }))
      .filter(({ kind, more }) => more > TOLERANCE[kind])
      .map(({ kind, more }) => `${Math.round(more)} ${kind}`);
    return { what, result: left.join(', ') || 'nothing', aim: 'nothing', reached: !left.length };
  }

  const drawn = () => transcript(page).locator('.chat-virtual-window').waitFor();
  await drawn();
  const files = await measure('A file in the drawer of a chat', async () => {
    await pressFileBrowser(page);
    await at(page, 'file-entry-readme-md').click();
    await at(page, 'file-browser-preview').getByText('Atlas Web').first().waitFor();
    await back('file-browser-preview');
    await back('file-browser-panel');
    await at(page, 'file-browser-panel').waitFor({ state: 'detached' });
  });

  await at(page, 'chat-back-btn').click();
  await at(page, 'project-row').filter({ hasText: 'atlas-web' }).click();
  const chats = await measure('A chat', async () => {
    await at(page, 'session-row-sess_signups').click();
    await drawn();
    await at(page, 'chat-back-btn').click();
  });

  await at(page, 'project-back').click();
  await at(page, 'root-tab-rooms').click();
  const rooms = await measure('A room', async () => {
    await at(page, 'room-row-room_product').click();
    await at(page, 'room-message-text').last().waitFor();
    await goBack(page);
  });

  report(`Left behind by ${VISITS} visits`, [files, chats, rooms]);
}, 900_000);

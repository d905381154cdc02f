import { setTimeout as pause } from 'node:timers/promises';
import type { Page, Request } from 'playwright-core';
import type { Control } from '../../local-service/control';
import type { Opening, Stage } from './stage';

export interface Shot extends Opening {
  /** Steps before the picture: `press=` with a test id, label or text, or `type=<test id>:<text>`. */
  steps?: string[];
  type?: 'png' | 'webp';
}

/**
 * The picture is taken when nothing has changed for this long. After a shorter time, a delayed change may not
 * have begun yet.
 */
const CALM_MS = 700;
/**
 * If only pixels change for this long, without requests or new texts, an endless animation is running. The
 * picture is taken all the same.
 */
const ANIMATION_MS = 2500;
const PATIENCE_MS = 30_000;

/**
 * Counts the calls to the database's worker, so that the picture waits for the answers. The first ones may
 * take seconds.
 */
const watchDatabase = `
  window.databaseCalls = { made: 0, open: new Set() };
  window.Worker = class extends Worker {
    constructor(...given) {
      super(...given);
      this.addEventListener('message', ({ data }) => databaseCalls.open.delete(data?.id));
    }
    postMessage(call, ...rest) {
      databaseCalls.made += 1;
      if (call?.id !== undefined) databaseCalls.open.add(call.id);
      super.postMessage(call, ...rest);
    }
  };`;

/**
 * Opens the demo, and takes a picture when nothing changes any more. The returned notes tell the person who
 * looks at the picture what went wrong.
 */
export async function takePicture(stage: Stage, { steps = [], type = 'png', ...opening }: Shot) {
  const notes = new Set<string>();
  const unanswered = new Set<Request>();
  const { page, control, url } = await stage.openApp({
    demo: true,
    demoFollowsLanguage: true,
    ...opening,
    async arrange(control, page) {
      page.setDefaultTimeout(PATIENCE_MS);
      page.on('pageerror', (error) => notes.add(`The page threw: ${error.message}`));
      page.on('request', (request) => unanswered.add(request));
      page.on('requestfinished', (request) => unanswered.delete(request));
      page.on('requestfailed', (request) => unanswered.delete(request));
      await page.addInitScript(watchDatabase);
      await opening.arrange?.(control, page);
    },
  });
  const settle = async () => {
    if (!(await settles(page, control, unanswered))) notes.add('It has not come to rest.');
  };

  await settle();
  for (const step of steps) {
    await carryOut(page, step);
    await settle();
  }
  const shown = page.url().slice(url.length);
  if (shown.split('?')[0] !== opening.path?.split('?')[0]) notes.add(`It shows ${shown}`);
  const quality = type === 'webp' ? 80 : undefined;
  return { picture: await page.screenshot({ type, quality }), notes: [...notes] };
}

async function carryOut(page: Page, step: string): Promise<void> {
  const [, input, text] = /^type=([^:]+):(.*)$/s.exec(step) ?? [];
  if (input !== undefined) await page.getByTestId(input).fill(text ?? '');
  else await press(page, step.replace(/^press=/, ''));
}

async function press(page: Page, name: string): Promise<void> {
  const exact = { exact: true };
  const targets = page
    .getByTestId(name)
    .or(page.getByLabel(name, exact))
    .or(page.getByText(name, exact))
    .filter({ visible: true });
  if ((await targets.count()) === 0) throw new Error(`Nothing on ${page.url()} is "${name}".`);
  // The element on top is the last one in the document.
  await targets.last().click();
  // Without this, the picture would show the element as it looks under the mouse.
  await page.mouse.move(-1, -1);
}

/** Waits until something is drawn, no request is open, and text and pixels stay the same. */
async function settles(page: Page, control: Control, unanswered: Set<Request>): Promise<boolean> {
  const start = Date.now();
  const content = createCalmClock();
  const pixels = createCalmClock();
  while (Date.now() - start < PATIENCE_MS) {
    const texts = await Promise.all(
      // A frame may be replaced while its text is read. It then counts as empty.
      page.frames().map((frame) => frame.innerText('body', { timeout: 1000 }).catch(() => '')),
    );
    const [made, open] = await page.evaluate<[number, number]>(
      '[databaseCalls.made, databaseCalls.open.size]',
    );
    const busy = unanswered.size > 0 || open > 0 || texts.join('').trim() === '';
    const contentCalm = content(busy ? null : [control.requests().length, made, ...texts].join());
    const pixelsCalm = pixels(
      contentCalm > 0 ? (await page.screenshot()).toString('base64') : null,
    );
    if (contentCalm > ANIMATION_MS || Math.min(contentCalm, pixelsCalm) > CALM_MS) return true;
    await pause(100);
  }
  return false;
}

/**
 * Returns a function that you call with the current value. It returns for how long the value has been the
 * same. Null never counts as the same.
 */
function createCalmClock() {
  let last: string | null = null;
  let since = 0;
  return (value: string | null): number => {
    const now = Date.now();
    if (value === null || value !== last) since = now;
    last = value;
    return now - since;
  };
}

import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { at, phoneApp } from '../e2e/app';
import { openChatWithFiles, pressFileBrowser } from '../e2e/chatWithFiles';
import { median, report } from './report';

const openApp = phoneApp();

/** From the press on the folder until its first rows are painted. */
const timeOpening = (page: Page) =>
  page.evaluate(async () => {
    const find = (id: string) => document.querySelector<HTMLElement>(`[data-testid^="${id}"]`);
    const began = performance.now();
    find('file-entry-many')?.click();
    while (!find('file-entry-entry')?.checkVisibility({ opacityProperty: true })) {
      await new Promise(requestAnimationFrame);
    }
    await new Promise((painted) => setTimeout(painted));
    return performance.now() - began;
  });

test('a folder of 10,000 entries', async () => {
  const names = Array.from({ length: 10_000 }, (_, index) => `many/entry-${index}.ts`);
  const files = Object.fromEntries(names.map((name) => [name, '']));
  const { page } = await openChatWithFiles(openApp, { files, reply: 'Done.' });
  await pressFileBrowser(page);
  const times: number[] = [];
  for (let turn = 0; turn < 5; turn++) {
    await at(page, 'file-entry-many').waitFor();
    times.push(await timeOpening(page));
    await at(page, 'file-browser-up').click();
  }
  report('The file drawer', [
    {
      what: "Opening a folder of 10,000 entries, with the machine's answer",
      result: `${median(times).toFixed(0)} ms`,
      aim: 'under 300 ms',
      reached: median(times) < 300,
    },
  ]);
});

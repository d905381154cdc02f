import type { Page } from 'playwright-core';
import { test } from 'vitest';
import { at, phoneApp } from '../e2e/support/app';
import { openChatWithFiles, pressFileBrowser } from '../e2e/support/chatWithFiles';
import { median, report } from './report';

const openApp = phoneApp();

/**
 * The time from pressing the folder until its first rows are painted, and the time until the machine has
 * answered.
 */
const timeOpening = (page: Page) =>
  page.evaluate(async () => {
    const find = (id: string) => document.querySelector<HTMLElement>(`[data-testid^="${id}"]`);
    let answered = 0;
    // The machine's answer is recognised by its length: the app parses no other text of this size.
    const { parse } = JSON;
    JSON.parse = (text, reviver) => {
      if (text.length > 100_000) answered ||= performance.now();
      return parse(text, reviver);
    };
    const began = performance.now();
    find('file-entry-many')?.click();
    while (!find('file-entry-entry')?.checkVisibility({ opacityProperty: true })) {
      await new Promise(requestAnimationFrame);
    }
    // Runs right after the frame is painted, before the rows out of view are drawn.
    await scheduler.postTask(() => {}, { priority: 'user-blocking' });
    JSON.parse = parse;
    return { whole: performance.now() - began, waiting: answered - began };
  });

test('a folder of 10,000 entries', async () => {
  const names = Array.from({ length: 10_000 }, (_, index) => `many/entry-${index}.ts`);
  const files = Object.fromEntries(names.map((name) => [name, '']));
  const { page } = await openChatWithFiles(openApp, { files, reply: 'Done.' });
  await pressFileBrowser(page);
  const times: { whole: number; waiting: number }[] = [];
  for (let round = 0; round < 5; round++) {
    await at(page, 'file-entry-many').waitFor();
    times.push(await timeOpening(page));
    await at(page, 'file-browser-up').click();
  }
  const whole = median(times.map(({ whole }) => whole));
  const waiting = median(times.map(({ waiting }) => waiting));
  report('The file drawer', [
    {
      what: 'Opening a folder of 10,000 entries',
      result: `${whole.toFixed(0)} ms, ${waiting.toFixed(0)} of them until the machine has answered`,
      aim: 'under 300 ms',
      reached: whole < 300,
    },
  ]);
});

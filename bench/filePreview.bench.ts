import { test } from 'vitest';
import { at, phoneApp } from '../e2e/support/app';
import { previewPath, serviceWithFiles } from '../e2e/support/attachmentPreview';
import { report } from './report';

const openApp = phoneApp();

const code = Array.from(
  { length: 20_000 },
  (_, n) => `export const total${n} = (items: Item[]) => sum(items, ${n}, 'price'); // row ${n}`,
).join('\n');

test('a long code file', async () => {
  const service = await serviceWithFiles({ 'long/long.ts': code });
  const { page } = await openApp({
    path: previewPath({ path: '~/long' }),
    service,
    signedIn: true,
  });
  await at(page, 'directory-entry').waitFor();
  await page.waitForTimeout(2000);

  const { firstScreen, inColour, longest } = await page.evaluate(async () => {
    const find = (id: string) => document.querySelector<HTMLElement>(`[data-testid="${id}"]`);
    const frame = () => new Promise(requestAnimationFrame);
    const began = performance.now();
    find('directory-entry')?.click();
    while (!find('code-line')) await frame();
    await frame();
    const firstScreen = performance.now() - began;
    while (!find('code-line')?.querySelector('span')) await frame();
    const inColour = performance.now() - began;

    await new Promise((resolve) => setTimeout(resolve, 300));
    const tasks = [0];
    new PerformanceObserver((list) => {
      tasks.push(...list.getEntries().map(({ duration }) => duration));
    }).observe({ type: 'longtask' });
    // A fast fling, with an occasional jump of the scroll bar.
    for (let step = 1; step <= 300; step++) {
      find('code-preview')?.scrollBy(0, step % 50 === 0 ? 50_000 : 120);
      await frame();
    }
    await new Promise((resolve) => setTimeout(resolve, 300));
    return { firstScreen, inColour, longest: Math.max(...tasks) };
  });

  report('A code file of 20,000 lines', [
    {
      what: 'from the press to the first screen',
      result: `${Math.round(firstScreen)} ms, in colour after ${Math.round(inColour)} ms`,
      aim: '300 ms',
      reached: firstScreen <= 300,
    },
    {
      what: 'longest task while scrolling',
      result: longest ? `${Math.round(longest)} ms` : 'under 50 ms',
      aim: '50 ms',
      reached: longest <= 50,
    },
  ]);
});

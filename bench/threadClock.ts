import type { Page } from 'playwright-core';

/** Gives a clock of the processor time that the page's own thread has used, in milliseconds. */
export async function threadClock(page: Page) {
  const tools = await page.context().newCDPSession(page);
  await tools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await tools.send('Performance.getMetrics');
    const used = (metric: string) => metrics.find(({ name }) => name === metric)?.value ?? 0;
    // Reading this clock is a task of that thread too.
    return 1000 * (used('TaskDuration') - used('DevToolsCommandDuration'));
  };
}

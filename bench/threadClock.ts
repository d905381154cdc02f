import type { Page } from 'playwright-core';

/** Returns a clock of the processor time that the page's own thread has used, in milliseconds. */
export async function threadClock(page: Page) {
  const tools = await page.context().newCDPSession(page);
  await tools.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await tools.send('Performance.getMetrics');
    const used = (metric: string) => metrics.find(({ name }) => name === metric)?.value ?? 0;
    // Subtracts the time that reading this clock takes on the same thread.
    return 1000 * (used('TaskDuration') - used('DevToolsCommandDuration'));
  };
}

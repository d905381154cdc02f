import type { Page } from 'playwright-core';

/**
 * Answers all requests to other computers. This doesn't use Playwright's own routes, because they would
 * switch the cache off. The whole app would then be loaded and compiled again for each address.
 */
export async function replacePublicSite(page: Page): Promise<void> {
  const network = await page.context().newCDPSession(page);
  network.on('Fetch.requestPaused', ({ requestId }) => {
    const body = Buffer.from('The public site').toString('base64');
    // The page may have moved on, and no longer wait for an answer.
    network.send('Fetch.fulfillRequest', { requestId, responseCode: 200, body }).catch(() => {});
  });
  await network.send('Fetch.enable', { patterns: [{ urlPattern: 'https://*' }] });
}

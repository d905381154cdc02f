import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { CAGE, cageMessages } from '@/platform/lockedFrame/cage';
import { messageScript } from '@/platform/webFrame/messageScript';
import { chromiumPath } from './support/app';
import { makeWebViewOld } from './support/oldBrowser';

// On a phone, the cage is the web view's whole page, and no window around it can send it messages.
test("in a phone's web view, however old, the next version of a page keeps its place, and the page can't replace itself", async () => {
  const browser = await chromium.launch({ executablePath: chromiumPath });
  onTestFinished(() => browser.close());
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  await makeWebViewOld(context);
  const page = await context.newPage();
  await page.setContent(CAGE);
  const caged = page.frameLocator('iframe').locator('body');
  const show = async (name: string) => {
    const html = `<h1>${name}</h1><p style="height: 9000px"></p><script>
      for (const text of ['<h1>Taken over</h1>', '']) parent.postMessage(text, '*');
    </script>`;
    for (const message of cageMessages(html)) await page.evaluate(messageScript(message));
    await caged.getByText(name).waitFor({ state: 'attached' });
  };
  const top = () => caged.evaluate(() => scrollY);

  await show('First');
  await caged.evaluate(() => scrollTo(0, 3000));
  await expect.poll(top).toBe(3000);
  await show('Second');
  await expect.poll(top).toBe(3000);
  expect(await caged.locator('h1').textContent()).toBe('Second');
});

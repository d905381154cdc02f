import type { Locator, Page } from 'playwright-core';

/** Sends touch events, unlike Playwright's mouse. */
export async function finger(page: Page) {
  const input = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', x?: number, y = 0) =>
    input.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: x === undefined ? [] : [{ x, y }],
    });
  return {
    down: (x: number, y: number) => send('touchStart', x, y),
    move: (x: number, y: number) => send('touchMove', x, y),
    up: () => send('touchEnd'),
    cancel: () => send('touchCancel'),
    async downOn(element: Locator) {
      const box = await element.boundingBox();
      if (!box) throw new Error('Nothing to touch.');
      await send('touchStart', box.x + box.width / 2, box.y + box.height / 2);
    },
  };
}

import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';

/** Drags data from outside into the window, and drops it on the element. */
export async function drop(
  page: Page,
  data: { files?: string[]; link?: string },
  place: Locator,
): Promise<void> {
  const { x = 0, y = 0, width = 0, height = 0 } = (await place.boundingBox()) ?? {};
  const mouse = await page.context().newCDPSession(page);
  const items = data.link ? [{ mimeType: 'text/uri-list', data: data.link }] : [];
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    mouse.send('Input.dispatchDragEvent', {
      type,
      x: x + width / 2,
      y: y + height / 2,
      data: { items, files: data.files, dragOperationsMask: 1 },
    });
  await drag('dragEnter');
  await drag('dragOver');
  // While files are dragged, a frame ignores the pointer, so that the page around the frame gets the files.
  const isInTheWay = (element: Element) =>
    element.matches('iframe') && getComputedStyle(element).pointerEvents !== 'none';
  if (data.files) await expect.poll(() => place.evaluate(isInTheWay)).toBe(false);
  for (const type of ['dragEnter', 'dragOver', 'dragOver', 'drop'] as const) await drag(type);
  await page.mouse.move(0, 0);
}

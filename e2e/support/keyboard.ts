import type { Page } from 'playwright-core';
import { expect } from 'vitest';

/**
 * The test id of the focused element, or else its name. If the focus can't be seen, ", unseen" is added. "no
 * control" stands for an element that Tab would skip.
 */
export const focused = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const element = document.activeElement;
    if (!(element instanceof HTMLElement) || element === document.body) return 'nothing';
    if (element.tabIndex < 0) return 'no control';
    const name = (element.dataset.testid ?? element.ariaLabel ?? element.textContent)
      // The machine's home folder has another path in each test, so it becomes "~".
      .replace(/\/\S*\/home\//, '~/')
      // Removes icons, which are characters of the icon font.
      .replace(/\p{Co}/gu, '')
      .trim();
    const { outlineStyle, outlineWidth } = getComputedStyle(element);
    const hasOutline = outlineStyle !== 'none' && Number.parseFloat(outlineWidth) > 0;
    return hasOutline || element.matches('input, textarea') ? name : `${name}, unseen`;
  });

/** Presses one key after another, and checks the focus after each. */
export async function walk(page: Page, steps: readonly [key: string, focus: string][]) {
  const noted: [string, string][] = [];
  for (const [key, focus] of steps) {
    await page.keyboard.press(key);
    await expect
      .poll(() => focused(page), { message: `${key} after ${noted.join(' → ')}` })
      .toBe(focus);
    noted.push([key, focus]);
  }
}

/** Presses a key until this element is focused. */
export async function walkTo(page: Page, focus: string, key = 'Tab') {
  // Some buttons are disabled for a moment after they have appeared, and the key would skip them.
  const disabled = page.getByTestId(focus).and(page.locator('[aria-disabled=true]'));
  await expect.poll(() => disabled.count()).toBe(0);
  for (let steps = 0; steps < 60 && (await focused(page)) !== focus; steps += 1) {
    await page.keyboard.press(key);
  }
  expect(await focused(page)).toBe(focus);
}

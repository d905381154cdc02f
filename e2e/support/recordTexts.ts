import type { Page } from 'playwright-core';

declare global {
  /** All lines of text that were visible, with the time of their first appearance in milliseconds. */
  var shownLines: Record<string, number>;
}

/**
 * Records every text that becomes visible. The recording begins before the page's own scripts run, so that no
 * text is missed that shows only briefly.
 */
export const recordTexts = (page: Page) =>
  page.addInitScript(() => {
    if (window !== top) return;
    const lines: Record<string, number> = {};
    globalThis.shownLines = lines;
    let isDue = false;
    const read = () => {
      isDue = false;
      // biome-ignore lint/performance/useDomNodeTextContent: hidden texts must not be recorded
      for (const line of document.body?.innerText.split('\n') ?? []) {
        const text = line.trim();
        if (text) lines[text] ??= Math.round(performance.now());
      }
    };
    new MutationObserver(() => {
      if (!isDue) setTimeout(read, 50);
      isDue = true;
    }).observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
  });

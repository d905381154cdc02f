import type { Page } from 'playwright-core';

declare global {
  /** Every line that stood on the page, and its millisecond since the document was opened. */
  var shownLines: Record<string, number>;
}

/** From the first moment of each document, so that nothing is missed however shortly it is shown. */
export const recordTexts = (page: Page) =>
  page.addInitScript(() => {
    if (window !== top) return;
    const lines: Record<string, number> = {};
    globalThis.shownLines = lines;
    let isDue = false;
    const read = () => {
      isDue = false;
      // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing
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

import type { Page } from 'playwright-core';

declare global {
  var documentChanges: string[];
}

/**
 * From now on, records each change in the page's document and its frames, and each time that an element
 * loses the focus.
 */
export async function recordChanges(page: Page): Promise<void> {
  await inEachFrame(page, () => {
    const changes: string[] = [];
    globalThis.documentChanges = changes;
    const nameOf = (node: Node | null): string => {
      if (!(node instanceof Element)) return `"${node?.textContent ?? ''}"`;
      const text = node.textContent?.slice(0, 60) ?? '';
      return `${node.tagName.toLowerCase()} ${node.closest('[data-testid]')?.getAttribute('data-testid') ?? ''} "${text}"`;
    };
    new MutationObserver((records) => {
      for (const { type, target, attributeName, oldValue, addedNodes, removedNodes } of records) {
        if (type === 'childList') {
          for (const node of addedNodes) changes.push(`added ${nameOf(node)}`);
          for (const node of removedNodes) changes.push(`removed ${nameOf(node)}`);
        } else if (type === 'characterData') {
          if (target.textContent !== oldValue)
            changes.push(`"${oldValue}" became "${target.textContent}"`);
          // Ignores the name of an input, because React removes the name during each redraw.
        } else if (attributeName && attributeName !== 'name' && target instanceof Element) {
          const value = target.getAttribute(attributeName);
          if (value !== oldValue)
            changes.push(`${nameOf(target)}: ${attributeName} ${oldValue} became ${value}`);
        }
      }
    }).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
      characterDataOldValue: true,
      attributes: true,
      attributeOldValue: true,
    });
    document.addEventListener('focusout', ({ target }) =>
      changes.push(`focus left ${nameOf(target as Node)}`),
    );
  });
}

/** Returns the recorded changes. Of a frame that is new, only its own appearance is recorded. */
export const recordedChanges = async (page: Page) =>
  (await inEachFrame(page, () => globalThis.documentChanges?.splice(0) ?? [])).flat();

const inEachFrame = <Result>(page: Page, read: () => Result) =>
  Promise.all(page.frames().map((frame) => frame.evaluate(read)));

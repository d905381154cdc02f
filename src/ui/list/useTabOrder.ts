import type { FlashListRef } from '@shopify/flash-list';
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { runtimePlatform } from '@/platform/os';

const RESTS_AFTER_MS = 100;

/**
 * Sorts the rows in the document by their position on the screen, which a list that recycles its rows
 * doesn't do. In a browser, Tab and screen readers follow the document. Returns the function that the list
 * has to call after each layout. Phones need none.
 */
export function useTabOrder<Item>(
  listRef: RefObject<FlashListRef<Item> | null>,
): (() => void) | undefined {
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);
  const keepOrder = useCallback(() => {
    clearTimeout(rest.current);
    rest.current = setTimeout(() => {
      const list: unknown = listRef.current?.getScrollableNode();
      if (list instanceof HTMLElement) orderRows(list);
    }, RESTS_AFTER_MS);
  }, [listRef]);
  return runtimePlatform === 'web' ? keepOrder : undefined;
}

function orderRows(list: HTMLElement): void {
  const parts = [...(list.firstElementChild?.children ?? [])];
  const container = parts.find(({ childElementCount }) => childElementCount > 1);
  if (!container) return;
  const topOf = (row: Element) => (row as HTMLElement).offsetTop;
  const rows = [...container.children].sort((one, other) => topOf(one) - topOf(other));
  if (rows.every((row, at) => row === container.children[at])) return;
  // A row that is moved in the document loses the focus and the selection. So the row with either of them
  // stays, and the other rows are moved around it.
  const rowWith = (node: Node | null) => rows.findIndex((row) => row.contains(node));
  const places = [rowWith(document.activeElement), rowWith(getSelection()?.anchorNode ?? null)];
  const still = places.find((at) => at >= 0) ?? 0;
  rows.slice(still).reduce((upper, row) => {
    if (upper.nextElementSibling !== row) upper.after(row);
    return row;
  });
  rows.slice(0, still + 1).reduceRight((lower, row) => {
    if (lower.previousElementSibling !== row) lower.before(row);
    return row;
  });
}

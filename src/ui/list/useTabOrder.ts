import type { FlashListRef } from '@shopify/flash-list';
import { type RefObject, useCallback, useEffect, useRef } from 'react';
import { runtimePlatform } from '@/platform/os';

const RESTS_AFTER_MS = 100;

/**
 * A list recycles its rows, so in the document they stand in the order in which they were made. This
 * puts them into the order in which they are seen, which Tab and screen readers follow. Gives what
 * the list calls after each layout. A phone's screen reader goes by where the rows are.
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
  // Moving a row takes away its focus and what is marked in it, so the other rows move around that one.
  const holds = (node: Node | null) => rows.findIndex((row) => row.contains(node));
  const places = [holds(document.activeElement), holds(getSelection()?.anchorNode ?? null)];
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

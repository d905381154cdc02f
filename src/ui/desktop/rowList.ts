import { useEffect } from 'react';
import { nextMenuIndex } from './menu/menuRules';

// On the desktop, J, K and the arrow keys usually open another conversation. In a list with the props of
// this file, these keys move the focus from row to row instead.

const ARROWS: Record<string, string> = { j: 'ArrowDown', k: 'ArrowUp' };

/**
 * Returns the rows, sorted by their position on the screen. In the document, they may have another order,
 * because the list recycles its rows.
 */
function rowsIn(list: string): HTMLElement[] {
  const rows = document.querySelectorAll<HTMLElement>(
    `[data-row-of="${CSS.escape(list)}"]:not([aria-disabled=true])`,
  );
  const topOf = (row: Element) => row.getBoundingClientRect().top;
  return [...rows].sort((one, other) => topOf(one) - topOf(other));
}

function step(list: string, event: KeyboardEvent): void {
  const { altKey, ctrlKey, metaKey, shiftKey } = event;
  if (event.defaultPrevented || altKey || ctrlKey || metaKey || shiftKey) return;
  const rows = rowsIn(list);
  const current = rows.indexOf(event.currentTarget as HTMLElement);
  const next = nextMenuIndex(ARROWS[event.key] ?? event.key, current, rows.length);
  if (next === null) return;
  event.preventDefault();
  rows[next]?.focus();
}

const keysOf = (list: string) => ({
  onKeyDown: (event: unknown) => step(list, event as KeyboardEvent),
});

/** Props for a row of a list. */
export const rowOf = (list: string) => ({ ...keysOf(list), dataSet: { rowOf: list } });

const listNamed = (list: string) =>
  document.querySelector<HTMLElement>(`[data-rows="${CSS.escape(list)}"]`);

/** Props for a list that shows what is in a folder, and gets new rows when the person opens another folder. */
export const rowsOfFolder = (list: string) =>
  ({ ...keysOf(list), dataSet: { rows: list }, tabIndex: -1 }) as const;

/**
 * Call this before the list shows another folder. The pressed row disappears, and the focus would be lost
 * with it. Therefore the list itself gets the focus until the new rows are shown.
 */
export const holdFocusInRows = (list: string): void => listNamed(list)?.focus();

/** Moves the focus from the list to its first row when the rows of `folder` are shown. */
export function useFocusOnFirstRow(list: string, folder: string | null): void {
  useEffect(() => {
    if (folder !== null && document.activeElement === listNamed(list)) rowsIn(list)[0]?.focus();
  }, [list, folder]);
}

/** Props for the view around an open file, in which the arrow keys don't open another conversation. */
export const readsFile = { dataSet: { reads: 'file' } };

import { useEffect } from 'react';
import { nextMenuIndex } from './menu/menuRules';

const ARROWS: Record<string, string> = { j: 'ArrowDown', k: 'ArrowUp' };

/** By their place on the screen: a list that recycles its rows mixes up their order. */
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

/** What a row gets: the arrows, J and K lead to its neighbours, and not to another conversation. */
export const rowOf = (list: string) => ({ ...keysOf(list), dataSet: { rowOf: list } });

const listNamed = (list: string) =>
  document.querySelector<HTMLElement>(`[data-rows="${CSS.escape(list)}"]`);

/** What the list itself gets when it shows one folder after another. */
export const rowsOfFolder = (list: string) =>
  ({ ...keysOf(list), dataSet: { rows: list }, tabIndex: -1 }) as const;

/** The row that was pressed goes with its folder: meanwhile the list has the focus. */
export const holdFocusInRows = (list: string): void => listNamed(list)?.focus();

/** Passes it on to the first row, once this folder is there. */
export function useFocusOnFirstRow(list: string, folder: string | null): void {
  useEffect(() => {
    if (folder !== null && document.activeElement === listNamed(list)) rowsIn(list)[0]?.focus();
  }, [list, folder]);
}

/** What surrounds a file that is being read gets: the arrows don't lead away from it. */
export const readsFile = { dataSet: { reads: 'file' } };

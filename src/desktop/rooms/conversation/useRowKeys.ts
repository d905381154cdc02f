import { type RefObject, useEffect } from 'react';
import type { View } from 'react-native';

const ROW = '[role=article]';
const controlsOf = (row: Element) => row.querySelectorAll<HTMLElement>('button');

/**
 * Called before Tab moves the focus. Only the controls of one row stay reachable with Tab: those of
 * the row with the focus, or else of the last visible row. So a person can get past a long list
 * with a few key presses.
 */
function keepOneTabStop(list: Element): void {
  const rows = [...list.querySelectorAll(ROW)];
  const { bottom } = list.getBoundingClientRect();
  const stop =
    rows.find((row) => row.contains(document.activeElement)) ??
    rows.findLast((row) => row.getBoundingClientRect().top < bottom && controlsOf(row).length > 0);
  for (const row of rows) {
    for (const control of controlsOf(row)) control.tabIndex = row === stop ? 0 : -1;
  }
}

const STEPS: Record<string, 'nextElementSibling' | 'previousElementSibling'> = {
  ArrowDown: 'nextElementSibling',
  ArrowUp: 'previousElementSibling',
};

/** The arrow keys move the focus from a control in one row to the next row that has controls. */
function stepBetweenRows(event: KeyboardEvent): void {
  const step = STEPS[event.key];
  if (!step || !(event.target instanceof Element)) return;
  let row = event.target.closest(ROW)?.[step];
  while (row && controlsOf(row).length === 0) row = row[step];
  if (!row?.matches(ROW)) return;
  event.preventDefault();
  controlsOf(row)[0]?.focus();
}

/** In the list of messages, Tab reaches only one row. The arrow keys move between the rows. */
export function useRowKeys(frame: RefObject<View | null>): void {
  useEffect(() => {
    const list = frame.current as unknown as HTMLElement | null;
    if (!list) return;
    const pressed = ({ key }: KeyboardEvent) => key === 'Tab' && keepOneTabStop(list);
    document.addEventListener('keydown', pressed, { capture: true });
    list.addEventListener('keydown', stepBetweenRows);
    return () => {
      document.removeEventListener('keydown', pressed, { capture: true });
      list.removeEventListener('keydown', stepBetweenRows);
    };
  }, [frame]);
}

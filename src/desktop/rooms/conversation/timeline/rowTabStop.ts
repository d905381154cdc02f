const controlsOf = (row: Element) => row.querySelectorAll<HTMLElement>('button');

/**
 * To be called before Tab does its work: leaves it the controls of one row, and so a short way past
 * a long list. It is the row in use, or else the last one in view.
 */
export function keepOneTabStop(view: Element, rows: readonly Element[]): void {
  const { bottom } = view.getBoundingClientRect();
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

/** From a control in one row the arrows lead to the next row that has any. */
export function stepBetweenRows(event: KeyboardEvent): void {
  const step = STEPS[event.key];
  if (!step || !(event.target instanceof Element)) return;
  let row = event.target.closest('[data-id]')?.[step];
  while (row && controlsOf(row).length === 0) row = row[step];
  if (!row) return;
  event.preventDefault();
  controlsOf(row)[0]?.focus();
}

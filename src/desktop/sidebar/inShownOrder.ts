import { keptIfSame } from '@/model/value/keptIfSame';

/**
 * Returns `rows`, but those that are already `shown` keep their order. Only new rows, and rows that were pinned or
 * unpinned, go to their new places.
 */
export function inShownOrder<Row extends object>(
  rows: readonly Row[],
  shown: readonly Row[],
  idOf: (row: Row) => string,
  isPinned: (row: Row) => boolean,
): readonly Row[] {
  // While an agent works, this function is called many times a second for all projects. Few of their lists have changed.
  if (rows === shown) return shown;
  const byId = new Map(rows.map((row) => [idOf(row), row]));
  const staying = shown.flatMap((before) => {
    const row = byId.get(idOf(before));
    return row && isPinned(row) === isPinned(before) ? [row] : [];
  });
  const stays = new Set(staying);
  return keptIfSame(
    shown,
    rows.map((row) => (stays.has(row) && staying.shift()) || row),
  );
}

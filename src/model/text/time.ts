/**
 * The epoch milliseconds of a time. An absent or unreadable time gives 0, so that it counts as older than
 * any other.
 */
export function toMs(value: string | null | undefined): number {
  if (!value) return 0;
  const ms = Date.parse(value);
  return Number.isNaN(ms) ? 0 : ms;
}

/**
 * Whether `a` is the later time. Times as `Date.toISOString` writes them sort like texts, so only others are
 * parsed. The lists of a start compare thousands of times.
 */
export function isLater(a: string | undefined, b: string | undefined): boolean {
  const areIso = a?.length === 24 && b?.length === 24 && a.endsWith('Z') && b.endsWith('Z');
  return areIso ? a > b : toMs(a) > toMs(b);
}

/**
 * The epoch milliseconds of a time. An absent or unreadable time gives 0, so that it counts as older than
 * any other.
 */
export function toMs(value: string | null | undefined): number {
  if (!value) return 0;
  const ms = Date.parse(value);
  return Number.isNaN(ms) ? 0 : ms;
}

/** Whether both are written as `Date.toISOString` writes them. The text then sorts like the time. */
const areIso = (a: string, b: string): boolean =>
  a.length === 24 && b.length === 24 && a[23] === 'Z' && b[23] === 'Z';

/**
 * Whether `a` is the later time. Parses the texts only if necessary, because the lists of a start compare
 * thousands of times.
 */
export const isLater = (a: string, b: string): boolean =>
  areIso(a, b) ? a > b : toMs(a) > toMs(b);

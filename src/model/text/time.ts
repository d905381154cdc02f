/**
 * The epoch milliseconds of a time. An absent or unreadable time gives 0, so that it counts as older than
 * any other.
 */
export function toMs(value: string | null | undefined): number {
  if (!value) return 0;
  const ms = Date.parse(value);
  return Number.isNaN(ms) ? 0 : ms;
}

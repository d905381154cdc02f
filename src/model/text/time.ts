/** Epoch milliseconds of a time text; 0 when it is absent, empty or unreadable, so that it counts as older than any real time. */
export function toMs(value: string | null | undefined): number {
  if (!value) return 0;
  const ms = Date.parse(value);
  return Number.isNaN(ms) ? 0 : ms;
}

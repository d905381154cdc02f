/** Null when there is nothing to count. */
export const countBadgeText = (count: number): string | null =>
  count > 99 ? '99+' : count > 0 ? String(count) : null;

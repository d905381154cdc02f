import type { TFunction } from 'i18next';

/** The text in a badge. Null if the count is 0. */
export const countBadgeText = (count: number): string | null =>
  count > 99 ? '99+' : count > 0 ? String(count) : null;

/** The badge's text for screen readers. */
export const spokenUnread = (t: TFunction, count: number): string | undefined =>
  count > 0 ? t('root_tab_unread', { count }) : undefined;

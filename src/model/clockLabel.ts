const DAY_MS = 86_400_000;
const WEEKDAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] as const;

export const twoDigits = (value: number) => String(value).padStart(2, '0');

/** When something last happened, as short as a list's row needs it. The day words stay Chinese. */
export function formatSessionClockTime(time: string | null | undefined, now = Date.now()): string {
  const at = new Date(time || Number.NaN);
  if (Number.isNaN(at.getTime())) return '';
  const day = new Date(now);
  if (at.toDateString() === day.toDateString()) {
    return `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
  }
  day.setDate(day.getDate() - 1);
  if (at.toDateString() === day.toDateString()) return '昨天';
  if (now - at.getTime() < 7 * DAY_MS) return WEEKDAYS[at.getDay()] ?? '';
  return `${at.getMonth() + 1}/${at.getDate()}`;
}

import { type Language, languageOf } from '@/model/text/language';

const DAY_MS = 86_400_000;
const DAY_WORDS: Record<Language, { yesterday: string; weekdays: string[] }> = {
  zh: { yesterday: '昨天', weekdays: ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] },
  en: { yesterday: 'Yesterday', weekdays: ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] },
};

export const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * A short time for the row of a list: "14:05" for today, "Yesterday", "Mon" for the last seven days, and
 * "3/12" for everything older.
 */
export function formatSessionClockTime(
  time: string | null | undefined,
  language: string,
  now = Date.now(),
): string {
  const at = new Date(time || Number.NaN);
  if (Number.isNaN(at.getTime())) return '';
  const day = new Date(now);
  if (at.toDateString() === day.toDateString()) {
    return `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
  }
  const { yesterday, weekdays } = DAY_WORDS[languageOf(language) ?? 'zh'];
  day.setDate(day.getDate() - 1);
  if (at.toDateString() === day.toDateString()) return yesterday;
  if (now - at.getTime() < 7 * DAY_MS) return weekdays[at.getDay()] ?? '';
  return `${at.getMonth() + 1}/${at.getDate()}`;
}

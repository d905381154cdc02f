import { all } from '@/chat-page/page/dom';
import { pageText } from '@/chat-page/page/texts';
import { escapeHtml } from '@/model/text/escapeHtml';
import { followMinutes, today } from '@/ui/time/minutes';

const MINUTE_MS = 60_000;

export function isTimeSeparated(earlier: number, later: number): boolean {
  return Math.floor(earlier / MINUTE_MS) !== Math.floor(later / MINUTE_MS);
}

export function timeSeparatorHtml(ts: number, now = new Date()): string {
  return `<div class="time-separator"><span data-ts="${ts}">${escapeHtml(timeText(new Date(ts), now))}</span></div>`;
}

/** Writes the times in the document again when the day changes, and leaves everything else as it is. */
export function keepTimesCurrent(container: HTMLElement): void {
  let day = today();
  followMinutes(() => {
    if (day === today()) return;
    day = today();
    for (const time of all(container, '.time-separator > span'))
      time.textContent = timeText(new Date(Number(time.dataset.ts)), new Date());
  });
}

/** Says only as much of the date as differs from today's. */
function timeText(time: Date, now: Date): string {
  const clock = `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`;
  if (time.getFullYear() !== now.getFullYear())
    return `${time.getFullYear()}/${day(time)} ${clock}`;
  if (day(time) === day(now)) return clock;
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  return `${day(time) === day(yesterday) ? pageText('timeYesterday') : day(time)} ${clock}`;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');
const day = (date: Date) => `${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`;

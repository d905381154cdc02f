import { twoDigits } from '@/model/text/clockLabel';

export const ROOM_TIME_SEPARATOR_GAP_MS = 300_000;

const isValid = (time: Date) => !Number.isNaN(time.getTime());
const isSameDay = (one: Date, other: Date) => one.toDateString() === other.toDateString();

/** Whether the time is shown above a message. `previous`: the time of the message before it. */
export function shouldShowRoomTimeSeparator(createdAt: string, previous?: string): boolean {
  const at = new Date(createdAt);
  const before = new Date(previous ?? Number.NaN);
  if (!isValid(at)) return false;
  if (!isValid(before)) return true;
  return at.getTime() - before.getTime() > ROOM_TIME_SEPARATOR_GAP_MS || !isSameDay(at, before);
}

/** The time of day. The date is added if it is not today, and the year if it is not this year. */
export function formatMessageTime(ts: number, { now = Date.now(), yesterdayLabel = '昨天' } = {}) {
  const at = new Date(ts);
  if (!isValid(at)) return '';
  const clock = `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
  const today = new Date(now);
  if (isSameDay(at, today)) return clock;
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1);
  if (isSameDay(at, yesterday)) return `${yesterdayLabel} ${clock}`;
  const year = at.getFullYear() === today.getFullYear() ? '' : `${at.getFullYear()}/`;
  return `${year}${twoDigits(at.getMonth() + 1)}/${twoDigits(at.getDate())} ${clock}`;
}

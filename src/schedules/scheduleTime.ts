import type { Schedule } from '@/model/session/schedule';

const CLOCK = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** The time as a row shows it. */
export function scheduleRowTime(task: Schedule, language: string): string {
  if (task.rule.kind !== 'once') return task.timeDescription;
  const locale = language.toLowerCase().startsWith('zh') ? 'zh-CN' : 'en-US';
  const options = { ...CLOCK, month: 'numeric', day: 'numeric', timeZone: task.timezone } as const;
  return new Intl.DateTimeFormat(locale, options).format(task.rule.at);
}

/** What the time field starts with; for a single time "2031-03-09 09:30:00 +08:00". */
export function scheduleEditTime({ rule, timezone, timeDescription }: Schedule): string {
  if (rule.kind !== 'once') return timeDescription;
  const parts = new Intl.DateTimeFormat('en-US', {
    ...CLOCK,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    second: '2-digit',
    timeZone: timezone,
  }).formatToParts(rule.at);
  const part = (name: string) => Number(parts.find(({ type }) => type === name)?.value);
  const date = [part('year'), part('month'), part('day')].map(twoDigits).join('-');
  // Some clocks call midnight 24.
  const time = [part('hour') % 24, part('minute'), part('second')].map(twoDigits).join(':');

  const wholeSeconds = Math.floor(rule.at / 1000) * 1000;
  const offset = Math.round((Date.parse(`${date}T${time}Z`) - wholeSeconds) / 60_000);
  const apart = [Math.floor(Math.abs(offset) / 60), Math.abs(offset) % 60].map(twoDigits);
  return `${date} ${time} ${offset < 0 ? '-' : '+'}${apart.join(':')}`;
}

/** A single time travels as ISO 8601; any other text is the service's to understand. */
export function toTimeDescription(typed: string): string {
  // A Chinese keyboard writes full-width digits and colons.
  const plain = typed.normalize('NFKC').trim();
  const time = plain.replace(/^(\d{4}-\d\d-\d\d) /, '$1T').replace(/ ([+-]\d\d:\d\d)$/, '$1');
  return time === plain ? typed : time;
}

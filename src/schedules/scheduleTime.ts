import type { Schedule } from '@/model/session/schedule';
import { type Language, languageOf } from '@/model/text/language';
import { serviceNow } from '@/service/http/serviceClock';

const CLOCK = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;

const LOCALES: Record<Language, string> = { zh: 'zh-CN', en: 'en-US' };

const DAY_MS = 86_400_000;

const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * The time as a list shows it. A task that runs only once has its time in the task's time zone. The zone is named
 * if this device's clock shows another time, and the year is shown unless it is the current one.
 */
export function scheduleRowTime(
  { rule, timezone: timeZone, timeDescription }: Schedule,
  language: string,
): string {
  if (rule.kind !== 'once') return timeDescription;
  const { at } = rule;
  const yearOf = (time: number, zone?: string) =>
    new Intl.DateTimeFormat('en-US', { year: 'numeric', timeZone: zone }).format(time);
  const isOwnZone = offsetAt(at, timeZone) === -new Date(at).getTimezoneOffset();
  return new Intl.DateTimeFormat(LOCALES[languageOf(language) ?? 'en'], {
    ...CLOCK,
    month: 'numeric',
    day: 'numeric',
    timeZone,
    ...(yearOf(at, timeZone) !== yearOf(serviceNow()) && { year: 'numeric' }),
    ...(!isOwnZone && { timeZoneName: 'short' }),
  }).format(at);
}

/** The time zone's offset from UTC at this instant, in minutes. */
function offsetAt(at: number, timeZone: string): number {
  const parts = new Intl.DateTimeFormat('en-US', {
    ...CLOCK,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    second: '2-digit',
    timeZone,
  }).formatToParts(at);
  const part = (name: string) => Number(parts.find(({ type }) => type === name)?.value);
  const [year, month, day] = [part('year'), part('month'), part('day')];
  // Some environments format midnight as 24.
  const time = [part('hour') % 24, part('minute'), part('second')] as const;
  const shown = Date.UTC(year, month - 1, day, ...time);
  return Math.round((shown - Math.floor(at / 1000) * 1000) / 60_000);
}

function offsetText(minutes: number): string {
  const apart = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60].map(twoDigits);
  return `${minutes < 0 ? '-' : '+'}${apart.join(':')}`;
}

/**
 * The time as text for editing. If the task runs only once, the text looks like "2031-03-09
 * 09:30:00 +08:00".
 */
export function scheduleEditTime({ rule, timezone, timeDescription }: Schedule): string {
  if (rule.kind !== 'once') return timeDescription;
  const offset = offsetAt(rule.at, timezone);
  const [date, time] = new Date(rule.at + offset * 60_000).toISOString().split(/[T.]/);
  return `${date} ${time} ${offsetText(offset)}`;
}

/**
 * Converts a typed time for the service: a single date and time becomes ISO 8601. Any other text is
 * sent as typed, and the service interprets it. `opened` is the text before the person changed it.
 */
export function toTimeDescription(typed: string, opened: string, task: Schedule): string {
  // Chinese keyboards may type full-width digits and colons.
  const plain = typed.normalize('NFKC').trim();
  const time = plain.replace(/^(\d{4}-\d\d-\d\d) /, '$1T').replace(/ ([+-]\d\d:\d\d)$/, '$1');
  return time === plain ? typed : acrossClockChange(time, opened, task);
}

/**
 * The typed time still ends with the offset of the old date. If daylight saving time begins or ends
 * between the two dates, the task would run an hour too early or too late. So the time is sent with
 * the zone's offset at the new date, unless the person has typed another offset.
 */
function acrossClockChange(time: string, opened: string, { rule, timezone }: Schedule): string {
  const [, local, offset = ''] = /^(\S+T\S+)([+-]\d\d:\d\d)$/.exec(time) ?? [];
  const asUtc = Date.parse(`${local}Z`);
  const isOffsetUnchanged = rule.kind === 'once' && opened.endsWith(offset);
  if (!isOffsetUnchanged || Number.isNaN(asUtc)) return time;
  const nearby = [offsetAt(asUtc - DAY_MS, timezone), offsetAt(asUtc + DAY_MS, timezone)] as const;
  // When the clock is set back, an hour occurs twice and has two valid offsets. When it is set
  // forward, the skipped hour has none, and the offset of the day before is sent.
  const valid = nearby.filter(
    (minutes) => offsetAt(asUtc - minutes * 60_000, timezone) === minutes,
  );
  if (valid.map(offsetText).includes(offset)) return time;
  return `${local}${offsetText(valid[0] ?? nearby[0])}`;
}

const INSTANT = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/;

/** The instant that a complete date and time with an offset stands for. Null for any other text. */
export function instantOf(timeDescription: string): number | null {
  const at = INSTANT.test(timeDescription) ? Date.parse(timeDescription) : Number.NaN;
  return Number.isNaN(at) ? null : at;
}

/** Why a typed time can't be saved: the key of the text that says so. */
export type TimeRefusal =
  'schedules_date_missing' | 'schedules_time_past' | 'schedules_time_unclear';

/**
 * Why a time must not be sent to the service. The service would take 30 February for 2 March, and a task in the
 * past would never run, or at once.
 */
export function refusalOf(timeDescription: string): TimeRefusal | null {
  const date = /(\d{4})[-/年](\d\d?)[-/月](\d\d?)(?!\d)/.exec(timeDescription.normalize('NFKC'));
  if (date) {
    const [year, month, day] = date.slice(1).map(Number) as [number, number, number];
    // For a day that the month does not have, `Date` returns a day of another month.
    if (new Date(Date.UTC(year, month - 1, day)).getUTCMonth() !== month - 1) {
      return 'schedules_date_missing';
    }
  }
  const at = instantOf(timeDescription);
  return at !== null && at <= serviceNow() ? 'schedules_time_past' : null;
}

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readSchedule } from '@/model/read/readSchedule';
import type { Schedule } from '@/model/session/schedule';
import { noteServiceTime } from '@/service/http/serviceClock';
import { refusalOf, scheduleEditTime, scheduleRowTime, toTimeDescription } from './scheduleTime';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2031-02-01T12:00:00Z') });
  noteServiceTime(Date.now(), Date.now());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

function taskAt(time: string, timezone?: string): Schedule {
  const rule = { kind: 'once', at: Date.parse(time) };
  return readSchedule({ id: 't', sessionId: 's', state: 'active', rule, timezone }) as Schedule;
}

test.each([
  ['Asia/Kathmandu', '2031-03-10 00:00:00 +05:45'],
  ['Pacific/Marquesas', '2031-03-09 08:45:00 -09:30'],
  ['Mars/Olympus', '2031-03-09 18:15:00 +00:00'],
  [undefined, '2031-03-09 18:15:00 +00:00'],
])('a single time in the zone %s is edited as %s', (timezone, text) => {
  expect(scheduleEditTime(taskAt('2031-03-09T18:15:00.700Z', timezone))).toBe(text);
});

test.each([
  ['Asia/Shanghai', 'Asia/Shanghai', '2031-03-09T18:15Z', '3/10, 02:15', '3/10 02:15'],
  // Two names of zones with the same time.
  ['Asia/Singapore', 'Asia/Shanghai', '2031-03-09T18:15Z', '3/10, 02:15', '3/10 02:15'],
  [
    'Asia/Shanghai',
    'Asia/Kolkata',
    '2031-03-09T18:15Z',
    '3/9, 23:45 GMT+5:30',
    '3/9 GMT+5:30 23:45',
  ],
  // These zones have the same time in winter only.
  ['Africa/Lagos', 'Europe/Berlin', '2031-03-09T18:15Z', '3/9, 19:15', '3/9 19:15'],
  ['Africa/Lagos', 'Europe/Berlin', '2031-07-09T18:15Z', '7/9, 20:15 GMT+2', '7/9 GMT+2 20:15'],
  ['Asia/Shanghai', 'Asia/Shanghai', '2032-02-02T01:00Z', '2/2/2032, 09:00', '2032/2/2 09:00'],
  // The year has already begun where the task runs.
  ['UTC', 'Asia/Shanghai', '2031-12-31T17:00Z', '1/1/2032, 01:00 GMT+8', '2032/1/1 GMT+8 01:00'],
])('on a device in %s, a list shows a task in %s at %s as "%s"', (device, zone, at, en, zh) => {
  vi.stubEnv('TZ', device);
  expect([
    scheduleRowTime(taskAt(at, zone), 'en'),
    scheduleRowTime(taskAt(at, zone), 'zh'),
  ]).toEqual([en, zh]);
});

test.each([
  ['into summer', '2031-04-09 09:15:00 +01:00', '2031-04-09T09:15:00+02:00'],
  ['within winter', '2031-03-20 09:15:00 +01:00', '2031-03-20T09:15:00+01:00'],
  ['into summer with another offset', '2031-04-09 09:15:00 -03:00', '2031-04-09T09:15:00-03:00'],
  ['to an hour that the clock skips', '2031-03-30 02:30:00 +01:00', '2031-03-30T02:30:00+01:00'],
  ['to an hour that the clock shows twice', '2031-10-26 02:30 +01:00', '2031-10-26T02:30+01:00'],
  ['to an impossible date', '2031-13-09 09:15:00 +01:00', '2031-13-09T09:15:00+01:00'],
])('a single time in winter, moved %s, keeps the typed hour', (_, typed, sent) => {
  const task = taskAt('2031-03-09T08:15:00Z', 'Europe/Berlin');
  const opened = '2031-03-09 09:15:00 +01:00';
  expect(toTimeDescription(typed, opened, task)).toBe(sent);
});

test.each([
  ['2031-02-30T09:30:00+08:00', 'schedules_date_missing'],
  ['2031-13-01T09:30:00+08:00', 'schedules_date_missing'],
  ['２０３１年2月29日 上午九点', 'schedules_date_missing'],
  ['2032-02-29T09:30:00+08:00', null],
  ['2031-02-01T20:00:00+08:00', 'schedules_time_past'],
  ['2031-02-01T20:00:10+08:00', null],
  ['2031-02-01T11:30:00-01:00', null],
  ['2031-02-03T9:30+08:00', null],
  ['Every day at 10, from 2020-01-01', null],
])('the typed time %s is refused because of: %s', (typed, why) => {
  expect(refusalOf(typed)).toBe(why);
  // The clock of the device is set wrong, by a day in either direction.
  for (const days of [1, -1]) {
    const now = Date.parse('2031-02-01T12:00:00Z');
    vi.setSystemTime(now + days * 86_400_000);
    noteServiceTime(now, Date.now());
    expect(refusalOf(typed)).toBe(why);
  }
});

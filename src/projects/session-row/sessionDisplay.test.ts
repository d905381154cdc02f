import { expect, test } from 'vitest';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { aSession } from '@/projects/testing/heldAccount';
import { buildSessionDisplay } from './sessionDisplay';

/** In the phone's own zone. The first of April 2026 is a Wednesday. */
const local = (time: string) => new Date(`2026-${time}`).toISOString();
const now = Date.parse(local('04-01T09:00'));

test.each([
  [local('04-01T03:07'), '03:07', '03:07'],
  [local('03-31T00:01'), '昨天', 'Yesterday'],
  [local('03-30T23:59'), '周一', 'Mon'],
  [local('03-05T12:00'), '3/5', '3/5'],
  ['soon', '', ''],
  [null, '', ''],
])('%s reads "%s" or "%s"', (time, ...labels) => {
  expect(['zh', 'en'].map((language) => formatSessionClockTime(time, language, now))).toEqual(
    labels,
  );
});

const [one, two] = [local('04-01T01:00'), local('04-01T02:00')];

test.each([
  ['the later of preview and event', { preview: 'Hi', previewAt: one }, two, '02:00'],
  ['a preview newer than the record', { preview: 'Hi', previewAt: two }, one, '02:00'],
  ['no time for a preview without one', { preview: 'Hi' }, null, ''],
  ['the creation while nothing was said', {}, null, '00:30'],
])('a row shows %s', (_, given, lastVisibleEventAt, timeStr) => {
  const session = aSession('s', { lastVisibleEventAt, createdAt: local('04-01T00:30') });
  expect(buildSessionDisplay({ session, now, language: 'zh', ...given }).timeStr).toBe(timeStr);
});

test.each([
  [{ fallbackMachineName: 'Desk' }, 'Desk · Codex'],
  [{ fallbackMachineName: 'Desk', hideMachineName: true }, 'Codex'],
  [{ hideProjectName: false, hideAgentLabel: true }, 'app'],
])('with %j a blank machine name gives "%s"', (given, metaLabel) => {
  const session = aSession('s', { machineName: ' ' });
  expect(buildSessionDisplay({ session, now, language: 'zh', ...given }).metaLabel).toBe(metaLabel);
});

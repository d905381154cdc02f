import { expect, test } from 'vitest';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { aSession } from '@/projects/testing/accountFixtures';
import {
  buildSessionDisplay,
  getSessionListMetaLabel,
  getSessionListSummary,
  type SessionListSummary,
  type SessionListSummaryOptions,
} from './sessionDisplay';

/** A time in the device's time zone. 1 April 2026 is a Wednesday. */
const local = (time: string) => new Date(`2026-${time}`).toISOString();
const now = Date.parse(local('04-01T09:00'));

test.each([
  [local('04-01T03:07'), '03:07', '03:07'],
  [local('03-31T00:01'), '昨天', 'Yesterday'],
  [local('03-30T23:59'), '周一', 'Mon'],
  [local('03-05T12:00'), '3/5', '3/5'],
  ['soon', '', ''],
  [null, '', ''],
])('%s reads "%s" in Chinese and "%s" in English', (time, ...labels) => {
  expect(['zh', 'en'].map((language) => formatSessionClockTime(time, language, now))).toEqual(
    labels,
  );
});

const [one, two] = [local('04-01T01:00'), local('04-01T02:00')];

test.each([
  ['the later of the times of preview and event', { preview: 'Hi', previewAt: one }, two, '02:00'],
  ['the time of a preview newer than the record', { preview: 'Hi', previewAt: two }, one, '02:00'],
  ['no time for a preview without a time', { preview: 'Hi' }, null, ''],
  ['the time of its creation while nothing was said', {}, null, '00:30'],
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

const labels = {
  now: Date.parse('2026-03-01T10:00:00.000Z'),
  toolRunningCountLabel: '3 tools running',
  toolRunningLabel: 'Running a tool',
  workingLabel: 'Working',
};
const idle = { lastMessagePreview: '**Done**' };
const running = (toolCallCount: number) => ({
  ...idle,
  activity: { runId: 'r', runPhase: 'tool_running', toolCallCount } as const,
});

test.each<[string, object, SessionListSummaryOptions, Partial<SessionListSummary>]>([
  ['the last message', idle, {}, { text: 'Done', showPulse: false, useActiveColor: false }],
  [
    'a draft, before anything else',
    running(3),
    { draft: ' Hey ', sendingPreview: 'Hi' },
    { text: 'Hey', isDraft: true, isSending: false, useActiveColor: false, showPulse: true },
  ],
  [
    'a message on its way',
    running(3),
    { sendingPreview: 'Hi' },
    { text: 'Hi', isSending: true, useActiveColor: true },
  ],
  ['the running tools', running(3), {}, { text: '3 tools running', useActiveColor: true }],
  ['a tool about to run', running(0), {}, { text: 'Running a tool' }],
  ['typing without a preview', {}, { isTyping: true }, { text: 'Working', showPulse: true }],
  [
    'the last message once the run is stale',
    {
      ...idle,
      activity: { runId: 'r', runPhase: 'tool_running', updatedAt: '2026-03-01T09:00:00.000Z' },
    },
    {},
    { text: 'Done', showPulse: false, liveActivity: null },
  ],
  [
    'a question, as long as the agent waits for the answer',
    {
      lastMessagePreview: '需要用户确认',
      activity: { runId: 'r', runPhase: 'waiting_approval', updatedAt: '2026-03-01T09:00:00.000Z' },
    },
    { approvalLabel: 'Approval needed' },
    { text: 'Approval needed', showPulse: true },
  ],
  [
    'the work that goes on after the answer to a question',
    { lastMessagePreview: '需要用户确认', activity: { runId: 'r', runPhase: 'thinking' } },
    { approvalLabel: 'Approval needed' },
    { text: 'Working', showPulse: true },
  ],
  [
    'nothing, after a question whose turn was stopped',
    { lastMessagePreview: '需要用户确认' },
    {},
    { text: '' },
  ],
  ['nothing', {}, {}, { text: '' }],
])('sums up a session by %s', (_name, session, options, expected) => {
  expect(getSessionListSummary(session, { ...labels, ...options })).toMatchObject(expected);
});

test('joins machine and agent', () => {
  expect(getSessionListMetaLabel({ machineName: ' Studio ', agentLabel: 'Codex' })).toBe(
    'Studio · Codex',
  );
  expect(getSessionListMetaLabel({ machineName: ' ', agentLabel: 'Codex' })).toBe('Codex');
});

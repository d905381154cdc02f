import { expect, it } from 'vitest';
import {
  getSessionListMetaLabel,
  getSessionListSummary,
  type SessionListSummary,
  type SessionListSummaryOptions,
} from '@/model/session/sessionPreview';

const now = Date.parse('2026-03-01T10:00:00.000Z');
const labels = {
  now,
  toolRunningCountLabel: '3 tools running',
  toolRunningLabel: 'Running a tool',
  workingLabel: 'Working',
};
const idle = { lastMessagePreview: '**Done**' };
const running = (toolCallCount: number) => ({
  ...idle,
  activity: { runId: 'r', runPhase: 'tool_running', toolCallCount } as const,
});

it.each<[string, object, SessionListSummaryOptions, Partial<SessionListSummary>]>([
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
    'a question, as long as its run lasts',
    {
      lastMessagePreview: '需要用户确认',
      activity: { runId: 'r', runPhase: 'waiting_approval', updatedAt: '2026-03-01T09:00:00.000Z' },
    },
    { approvalLabel: 'Approval needed' },
    { text: 'Approval needed', showPulse: false },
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

it('joins machine and agent', () => {
  expect(getSessionListMetaLabel({ machineName: ' Studio ', agentLabel: 'Codex' })).toBe(
    'Studio · Codex',
  );
  expect(getSessionListMetaLabel({ machineName: ' ', agentLabel: 'Codex' })).toBe('Codex');
});

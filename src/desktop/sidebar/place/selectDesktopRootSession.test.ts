import { expect, test } from 'vitest';
import {
  getDesktopMachineSummary,
  getDesktopMachineSummaryTone,
} from '@/desktop/sidebar/machineSummary';
import { aMachine, aProject, aSession } from '@/projects/testing/accountFixtures';
import { selectDesktopRootSession } from './selectDesktopRootSession';

const at = (day: number) => `2026-01-0${day}T00:00:00Z`;
const sessions = [
  aSession('older', { lastActivityAt: at(1), workDir: '/b' }),
  aSession('newer', { lastActivityAt: at(2) }),
];
const account = { sessions, machines: [], projects: [], prefs: {} };

test.each([
  ['nothing', { ...account, sessions: [] }, null],
  ['the latest project', account, 'newer'],
  ['a pinned one', { ...account, prefs: { 'X:/b': { pinnedAt: at(1) } } }, 'older'],
  ['one without sessions', { ...account, projects: [aProject('X', '/c', at(3))] }, 'older'],
])('the workspace opens with %s', (_, given, sessionId) => {
  expect(selectDesktopRootSession(given)).toBe(sessionId);
});

const on = aMachine('a');
const off = aMachine('b', { online: false });
const paused = aMachine('c', { remoteAccessDisabledAt: at(1) });

test.each([
  [[], 0, 'inactive'],
  [[on, on], 2, 'complete'],
  [[on, paused, off], 1, 'partial'],
  [[paused, off], 0, 'offline'],
])('of the machines %j, %i are online, shown as %s', (machines, online, tone) => {
  const summary = getDesktopMachineSummary(machines);
  expect(summary).toEqual({ total: machines.length, online });
  expect(getDesktopMachineSummaryTone(summary)).toBe(tone);
});

import { expect, test } from 'vitest';
import type { Project } from '@/model/project/project';
import type { Session } from '@/model/session/session';
import { aMachine, aProject, aSession } from '@/projects/testing/accountFixtures';
import {
  createProjectBranches,
  createProjectSessions,
  getActiveSidebarProjectKey,
  type ProjectBranchesInput,
  shouldEnableProjectSessionShortcuts,
  stepToSession,
} from './projectNavigation';

const list = createProjectBranches();
const branchesOf = (given: Partial<ProjectBranchesInput>) =>
  list({
    sessions: [],
    records: [],
    machines: [aMachine('X')],
    unreadCounts: new Map(),
    isPinned: () => false,
    expandedKeys: {},
    visibleSessionCounts: {},
    ...given,
  });

test('projects of removed machines are hidden, and the others show their machine’s current name', () => {
  const sessions = [aSession('a', { machineName: 'Old' }), aSession('b', { machineId: 'gone' })];
  const records: Project[] = [aProject('X', '/empty'), aProject('gone', '/x')];
  const machines = [aMachine('X', { name: ' Studio ', online: false, role: 'granted' })];
  const branches = branchesOf({ sessions, records, machines });
  expect(branches.map(({ title }) => title).sort()).toEqual(['app', 'empty']);
  expect(branches[0]).toMatchObject({
    project: { machineName: 'Studio' },
    offline: true,
    removable: false,
    expanded: true,
  });
  const titles = branchesOf({ sessions, machines: [...machines, aMachine('Y')] });
  expect(titles[0]?.title).toBe('Studio · app');
});

test('a project that exists only through its sessions can’t be deleted', () => {
  const branches = branchesOf({ sessions: [aSession('a')], records: [aProject('X', '/empty')] });
  expect(branches.map(({ project, removable }) => [project.workDir, removable]).sort()).toEqual([
    ['/app', false],
    ['/empty', true],
  ]);
});

test('a change of one session keeps the branch objects of the other projects', () => {
  const sessions = [aSession('a'), aSession('b', { workDir: '/other' })];
  const before = branchesOf({ sessions });
  const changed = sessions.map((session) =>
    session.id === 'a' ? { ...session, title: 'New' } : session,
  );
  const after = branchesOf({ sessions: changed });
  const [app, other] = ['/app', '/other'].map((workDir) =>
    [before, after].map((all) => all.find(({ project }) => project.workDir === workDir)),
  );
  expect(app?.[1]?.sessions[0]?.title).toBe('New');
  expect(other?.[1]).toBe(other?.[0]);
});

const sessions: Session[] = [
  aSession('s1'),
  aSession('s10', { workDir: '/ten/' }),
  aSession('a/b'),
];

test.each([
  ['/chat/s10', {}, 'X:/ten'],
  ['/chat/unknown', { machineId: 'X', workDir: '/y' }, null],
  ['/project', { machineId: ['X'], workDir: ['/y/'] }, 'X:/y'],
  ['/project', { machineId: ['X', 'Y'], workDir: '/y' }, null],
  ['/machines', { machineId: 'X', workDir: '/y' }, null],
])('%s with %j belongs to the project %s', (pathname, values, key) => {
  expect(getActiveSidebarProjectKey({ pathname, ...values, sessions })).toBe(key);
});

test.each([
  ['/machines', true, 's1', 's1'],
  ['/chat/s1', true, 's10', null],
  ['/chat/s10', true, 'a/b', 's1'],
  ['/chat/a%2Fb', true, null, 's10'],
  ['/chat/s', false, 's1', 's1'],
  ['/chat/%E0', false, 's1', 's1'],
])(
  'at %s the keys J and K are enabled: %s; J opens %s and K opens %s',
  (path, enabled, next, last) => {
    expect(shouldEnableProjectSessionShortcuts(path, sessions)).toBe(enabled);
    expect(stepToSession(sessions, path, 1)?.id ?? null).toBe(next);
    expect(stepToSession(sessions, path, -1)?.id ?? null).toBe(last);
  },
);

test('J and K skip the sessions of named agents', () => {
  const all = [...sessions, aSession('c', { agentIdentityId: 'agent' })];
  expect(createProjectSessions()(all, [aMachine('X')])).toEqual(sessions);
});

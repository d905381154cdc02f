/*
 * Checks that every spelling of a directory leads to one project row, and how sessions and
 * projects of the service are merged into such rows and sorted. The two builders fill in complete
 * records, so a test names only the fields it is about. Their default times matter: a session
 * dates from day 2 and a project was active on day 5, so a session moves a project's activity only
 * if the test gives it a later time.
 */
import { describe, expect, it } from 'vitest';
import type { Project } from '@/model/project/project';
import {
  buildProjectKey,
  getProjectDirName,
  getProjectDisplayName,
  groupSessionsIntoProjects,
  normalizeProjectMatchPath,
  type ProjectGroup,
  projectSessionPathCandidates,
  sortProjects,
} from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';

const day = (date: number) => `2026-03-0${date}T00:00:00.000Z`;

function session(id: string, change: Partial<Session> = {}): Session {
  return {
    id,
    machineId: 'm',
    userId: 'u',
    agentType: 'claude',
    title: id,
    status: 'active',
    workDir: 'C:\\repo',
    lastActivityAt: day(2),
    createdAt: day(2),
    updatedAt: day(2),
    ...change,
  };
}

/**
 * The forward slashes differ on purpose from the backslashes of `session`: both paths give the key
 * "m:C:/repo", so default sessions join a default project.
 */
function project(id: string, change: Partial<Project> = {}): Project {
  return {
    id,
    machineId: 'm',
    machineName: '',
    machineOnline: true,
    workDir: 'C:/repo',
    displayName: '',
    lastActivityAt: day(5),
    createdAt: day(3),
    updatedAt: day(3),
    ...change,
  };
}

describe('paths', () => {
  // Only Windows paths have their backslashes replaced. In "/home/a\b" the backslash stays, since
  // it can be part of a name there.
  it.each([
    [' C:\\repo\\ ', 'C:/repo'],
    ['\\\\host\\share\\', '//host/share'],
    ['/home/u/proj//', '/home/u/proj'],
    ['/home/a\\b', '/home/a\\b'],
    ['/', '/'],
    ['~', '~'],
  ])('normalises %j', (path, expected) => {
    expect(normalizeProjectMatchPath(path)).toBe(expected);
  });

  it('has one key for each directory of a machine, however the path is written', () => {
    expect(buildProjectKey('m', 'C:\\repo\\')).toBe(buildProjectKey('m', 'C:/repo'));
    expect(buildProjectKey('m', 'C:/repo')).not.toBe(buildProjectKey('n', 'C:/repo'));
  });

  it('lists every spelling of a directory', () => {
    // Two bases, with forward and with backward slashes, times three endings make six spellings. A
    // path that isn't a Windows path has one base and therefore three.
    expect(projectSessionPathCandidates('C:\\a\\b')).toEqual([
      'C:/a/b',
      'C:/a/b/',
      'C:/a/b\\',
      'C:\\a\\b',
      'C:\\a\\b/',
      'C:\\a\\b\\',
    ]);
    expect(projectSessionPathCandidates('/a/')).toEqual(['/a', '/a/', '/a\\']);
    expect(projectSessionPathCandidates('~')).toEqual(['~']);
  });

  it.each([
    ['/home/u/proj/', 'proj'],
    ['C:\\work\\app', 'app'],
    ['/', '/'],
    [' ', ''],
  ])('names %j', (path, name) => {
    expect(getProjectDirName(path)).toBe(name);
  });

  it("adds the machine to a project's name unless `showMachineName` is false", () => {
    const row = { workDir: '/a/b', machineName: '', machineId: 'm1' };
    // The empty machine name falls back to the id, and the missing `dirName` to the last part of
    // the path.
    expect(getProjectDisplayName(row)).toBe('m1 · b');
    expect(getProjectDisplayName({ ...row, dirName: 'Shop' }, { showMachineName: false })).toBe(
      'Shop',
    );
  });
});

describe('groupSessionsIntoProjects', () => {
  it('counts the sessions of a project under any spelling of its directory', () => {
    // Five sessions count: "first", "older", "latest", the colleague's and the listed worker. The
    // colleague's session is added last and moves `sortActivityAt` from day 6 to day 7, but it
    // can't replace "latest", because the person may not answer in it. `lastActivityAt` stays at
    // the project's day 5, as `lastVisibleEventAt` doesn't affect it.
    const groups = groupSessionsIntoProjects(
      [
        session('first', { machineName: ' Studio ' }),
        session('older', { lastActivityAt: day(1), createdAt: day(1), updatedAt: day(1) }),
        session('latest', { workDir: 'C:/repo/', lastVisibleEventAt: day(6) }),
        session("a colleague's", { lastVisibleEventAt: day(7), canManage: false }),
        session('deleted', { deletedAt: day(3) }),
        session('of an agent', { agentIdentityId: 'agent' }),
        session('internal', { nativeSessionVisibility: 'internal' }),
        session('sess_worker_1', {
          nativeSessionVisibility: 'internal',
          activity: { runId: 'r', runPhase: 'thinking' },
        }),
      ],
      [project('p')],
    );
    expect(groups).toHaveLength(1);
    expect(groups[0]).toMatchObject({
      id: 'p',
      machineName: 'Studio',
      dirName: 'repo',
      sessionCount: 5,
      latestSessionId: 'latest',
      latestAgentType: 'claude',
      sortActivityAt: day(7),
      lastActivityAt: day(5),
      createdAt: day(1),
      isWorking: true,
      hasUnread: false,
    });
  });

  it('uses the first session as the latest one if the project was active later than all its sessions', () => {
    // Days 2 and 4 are both before the project's day 5, so neither session is later. "first" is
    // taken only because the count was still 0, and "second" then finds it at 1.
    const [group] = groupSessionsIntoProjects(
      [session('first'), session('second', { lastActivityAt: day(4) })],
      [project('p')],
    );
    expect(group).toMatchObject({ latestSessionId: 'first', sortActivityAt: day(5) });
  });

  it('creates a group for a session without a project', () => {
    expect(groupSessionsIntoProjects([session('s', { workDir: '/' })])).toMatchObject([
      { id: '', dirName: '/', sessionCount: 1, latestSessionId: 's', defaultAgentType: null },
    ]);
  });

  it('merges projects of the service that have the same directory', () => {
    // A path in normal form beats a smaller id, and between equal forms the smaller id wins. A
    // replaced project keeps its place in the map, so "b" takes over the position of "a" before
    // "other".
    const ids = (...projects: Project[]) =>
      groupSessionsIntoProjects([], projects).map((group) => group.id);
    const withBackslash = { workDir: 'C:\\repo' };
    expect(
      ids(project('a', withBackslash), project('other', { workDir: '/x' }), project('b')),
    ).toEqual(['b', 'other']);
    expect(ids(project('b'), project('a', withBackslash))).toEqual(['b']);
    expect(ids(project('b'), project('a'), project('c'))).toEqual(['a']);
  });
});

it('sorts projects by pin, activity, creation, state and name', () => {
  const [template] = groupSessionsIntoProjects([session('s')]) as [ProjectGroup];
  const group = (key: string, change: Partial<ProjectGroup> = {}) => ({
    ...template,
    key,
    machineName: 'a',
    ...change,
  });
  // Each group beats the next one by a single criterion, in the order of the comparison. The last
  // two differ only in their key.
  const expected = [
    group('pinned', { sortActivityAt: day(1) }),
    // A project without sessions is sorted by the newest of its times, one with sessions only by their
    // activity.
    group('empty', { sessionCount: 0, updatedAt: day(8) }),
    group('busy', { sortActivityAt: day(7) }),
    group('younger', { createdAt: day(4), updatedAt: day(9) }),
    group('working', { isWorking: true }),
    group('unread', { hasUnread: true }),
    group('machine a', { workDir: '/z' }),
    group('machine B', { machineName: 'B', workDir: '/a' }),
    group('machine c 1', { machineName: 'c', workDir: '/a' }),
    group('machine c 2', { machineName: 'c', workDir: '/a' }),
  ];
  // The input is reversed because sorting is stable: if a criterion were ignored, the tied groups
  // would stay in the wrong order and the test would fail.
  const sorted = sortProjects([...expected].reverse(), {
    isPinned: ({ key }) => key === 'pinned',
  });
  expect(sorted.map(({ key }) => key)).toEqual(expected.map(({ key }) => key));
});

/*
 * Checks the rules by which lists order, mark and hide sessions. The cases pass small partial
 * records with the fields that matter to the rule in question, and compare the result with a fixed
 * order, a selection or a yes or no. Visibility is tested in two ways: as a filter over several
 * sessions, whose result depends on the others in the list, and as a question about a single
 * session.
 */
import { describe, expect, it } from 'vitest';
import type { Session } from '@/model/session/session';
import {
  filterManagerSubstrateSessions,
  hasSessionExternalChannel,
  hasSessionUnread,
  isProjectVisibleSession,
  sortSessions,
} from '@/model/session/sessionList';

/**
 * The two ids that a user state must have. Cases spread them and add the fields they are about.
 */
const user = { sessionId: 's', userId: 'u' };
/**
 * Takes a single digit, 1 to 9; 10 would give the invalid date "2026-03-010".
 */
const day = (date: number) => `2026-03-0${date}T00:00:00.000Z`;

it('sorts by the last user message, with all pinned sessions first', () => {
  // "pinned last" was pinned later, but its last message is older (day 3 against 4), so the time
  // of pinning doesn't decide. "written" beats "a" and "b" although it was created earlier. Those
  // two tie on their dates and are expected in the order of their ids.
  const sessions = [
    { id: 'b', createdAt: day(2) },
    { id: 'a', createdAt: day(2) },
    { id: 'written', createdAt: day(1), lastUserMessageAt: day(5) },
    {
      id: 'pinned last',
      createdAt: day(1),
      lastUserMessageAt: day(3),
      userState: { ...user, pinnedAt: day(9) },
    },
    {
      id: 'pinned first',
      createdAt: day(1),
      lastUserMessageAt: day(4),
      userState: { ...user, pinnedAt: day(8) },
    },
  ];
  expect(sortSessions(sessions).map((session) => session.id)).toEqual([
    'pinned first',
    'pinned last',
    'written',
    'a',
    'b',
  ]);
  // The input must keep its order, so sorting has to work on a copy.
  expect(sessions[0]?.id).toBe('b');
});

// The counts come first: 2 events against 1 read is unread, while 1 against 2 is read even though
// the latest ids differ. The ids matter when the counts are equal. A mark by hand does not make an
// internal session unread.
it.each<[string, Partial<Session>, boolean]>([
  ['marked by hand', { userState: { ...user, manualUnread: true } }, true],
  [
    'internal',
    { userState: { ...user, manualUnread: true }, nativeSessionVisibility: 'internal' },
    false,
  ],
  ['without a user state', { attentionCount: 2 }, false],
  [
    'with more events than were read',
    { attentionCount: 2, userState: { ...user, lastReadAttentionCount: 1 } },
    true,
  ],
  [
    'with as many events as were read, but a different latest one',
    {
      attentionCount: 2,
      lastAttentionId: 'b',
      userState: { ...user, lastReadAttentionCount: 2, lastReadAttentionId: 'a' },
    },
    true,
  ],
  [
    'read further on another device than this one has received',
    {
      attentionCount: 1,
      lastAttentionId: 'a',
      userState: { ...user, lastReadAttentionCount: 2, lastReadAttentionId: 'b' },
    },
    false,
  ],
  [
    'read',
    {
      attentionCount: 2,
      lastAttentionId: 'a',
      userState: { ...user, lastReadAttentionCount: 2, lastReadAttentionId: 'a' },
    },
    false,
  ],
])('whether a session is unread: %s', (_name, session, expected) => {
  expect(hasSessionUnread(session)).toBe(expected);
});

describe('visibility', () => {
  it('hides internal sessions, and sessions that share their agent conversation, except managers', () => {
    const machineId = 'm';
    const sessions = [
      { machineId, agentType: 'codex', agentSessionId: 'x', nativeSessionVisibility: 'internal' },
      { machineId, agentType: 'codex', agentSessionId: 'x' },
      { machineId, agentType: 'manager', agentSessionId: 'x' },
      { machineId, agentType: 'codex', agentSessionId: null },
      { machineId, agentType: 'codex', agentSessionId: 'y' },
      { machineId: 'other', agentType: 'codex', agentSessionId: 'x' },
    ] as const;
    // The first two records go: one is internal, and the other has the same machine, agent type
    // and conversation "x". The rest stay in order, since a null conversation id matches nothing
    // and "x" on another machine is a different conversation.
    expect(filterManagerSubstrateSessions(sessions)).toEqual(sessions.slice(2));
  });

  it('shows an internal worker under its project, unless it belongs to a named agent', () => {
    const worker = { id: 'sess_worker_1', nativeSessionVisibility: 'internal' } as const;
    expect(isProjectVisibleSession(worker)).toBe(true);
    expect(isProjectVisibleSession({ ...worker, agentIdentityId: 'agent' })).toBe(false);
    // Only the id differs from the worker above, so the id is what tells a worker from other
    // internal sessions.
    expect(isProjectVisibleSession({ ...worker, id: 'sess_1' })).toBe(false);
  });

  it('shows every worker that waits for the person, unless only somebody else may answer', () => {
    const activity = { runId: 'run', runPhase: 'waiting_user_input' } as const;
    // The named agent would normally hide this worker, as in the case before. Waiting for an
    // answer outweighs that, unless `canManage` is explicitly false; an absent value does not hide
    // it.
    const worker = { id: 'sess_worker_1', agentIdentityId: 'agent', activity };
    const internal = { ...worker, nativeSessionVisibility: 'internal' } as const;
    expect(isProjectVisibleSession(internal)).toBe(true);
    expect(isProjectVisibleSession({ ...internal, canManage: false })).toBe(false);
  });
});

// `configured: false` outweighs a connection, whereas an absent `configured` does not. The agent
// type must qualify as well: "other" fails with the same channel that "custom:mine" passes with.
it.each([
  ['codex', { type: 'feishu', configured: false, connected: true }, false],
  ['codex', { type: 'feishu', connected: true }, true],
  ['custom:mine', { type: 'feishu', configured: true }, true],
  ['other', { type: 'feishu', configured: true }, false],
  ['codex', null, false],
])(
  'whether a %s session answers in another chat app, with the channel %j',
  (agentType, externalChannel, expected) => {
    expect(hasSessionExternalChannel({ agentType, externalChannel })).toBe(expected);
  },
);

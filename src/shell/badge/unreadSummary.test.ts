/*
 * Checks that the tabs, the icon and the count for other projects agree on what is unread. The
 * tests share one list of sessions and the counts made from it, and change copies where they need
 * another case.
 */
import { expect, test } from 'vitest';
import type { Session } from '@/model/session/session';
import { countSessionUnreadVisibleMessages } from '@/model/session/unreadMessages';
import { getOtherProjectsUnreadCount } from '@/projects/sessionUnreadCounts';
import { countUnreadForIcon, getUnreadNavigationSummary } from '@/shell/badge/unreadSummary';
import { createUnreadSelector } from '@/shell/tabs/unreadNavigation';

/**
 * Read up to the second message. A session with 7 messages therefore has 7 - 2 = 5 unread ones,
 * and one with 2 has none unless it is marked as unread, which counts as 1.
 */
const read = { sessionId: 's', userId: 'u', lastReadAttentionCount: 2, lastReadAttentionId: 'm2' };
const sessions = [
  { id: 'five new', workDir: '/a/', attentionCount: 7, lastAttentionId: 'm7' },
  { id: 'marked', workDir: '/b', userState: { ...read, manualUnread: true } },
  { id: 'read', workDir: '/b' },
  { id: "an agent's", workDir: '/b', attentionCount: 9, agentIdentityId: 'agent' },
].map(
  (own) =>
    ({
      machineId: 'm',
      attentionCount: 2,
      lastAttentionId: 'm2',
      userState: read,
      ...own,
    }) as Session,
);
const counts = new Map(
  sessions.map((session) => [session.id, countSessionUnreadVisibleMessages({ session })]),
);

test('the projects tab counts unread messages, the rooms tab counts rooms, and the icon shows the sum', () => {
  // The sessions give 5 + 1 + 0 = 6, as the agent's session belongs to no project. Two rooms have
  // unread messages, however many, so the icon shows 6 + 2 = 8.
  const rooms = [{ unreadCount: 7 }, { unreadCount: 1 }, { unreadCount: 0 }, {}];
  expect(getUnreadNavigationSummary(sessions, rooms, counts).tabs).toEqual({
    projects: 6,
    rooms: 2,
    agents: 0,
  });
  expect(countUnreadForIcon(sessions, rooms)).toBe(8);
});

test('the icon counts a session that shares its conversation with an internal one, as the lists show it', () => {
  const [unread] = sessions;
  const shared = { ...unread, agentSessionId: 'shared' } as Session;
  const internal = { ...shared, id: 'internal', nativeSessionVisibility: 'internal' } as Session;
  // The internal session has to be dropped before sessions with a shared conversation are merged.
  // Otherwise it could hide the other one and its 5 messages.
  expect(countUnreadForIcon([internal, shared], [])).toBe(5);
});

test('the tab counts again when a session is hidden, but not when only its title changes', () => {
  const select = createUnreadSelector();
  const worker = { ...sessions[0], id: 'sess_worker_1' } as Session;
  const shown = select({ sessions: [worker] });
  // The selector returns its earlier array as long as nothing that affects the count has changed,
  // so `toBe` compares identity here, not content.
  expect(select({ sessions: [{ ...worker, title: 'New' }] })).toBe(shown);
  const hidden: Session[] = [{ ...worker, nativeSessionVisibility: 'internal' }];
  expect(select({ sessions: hidden })).toBe(hidden);
});

test("the count for other projects leaves out the project's own sessions, even if their folder ends with a slash", () => {
  // The session in "/a/" is left out with its 5 messages, which leaves the 1 of the marked session
  // in "/b".
  expect(getOtherProjectsUnreadCount(sessions, { machineId: 'm', workDir: '/a' }, counts)).toBe(1);
});

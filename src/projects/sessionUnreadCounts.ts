import { create } from 'zustand';
import { shallow } from 'zustand/shallow';
import { buildProjectKey } from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import { countSessionUnreadVisibleMessages } from '@/model/session/unreadMessages';
import { hasSameVisibility } from '@/model/stores/sessionProjection';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { sessionsByProject } from './sessionsByProject';

/** By session id. */
export type SessionUnreadCounts = ReadonlyMap<string, number>;

const useCounts = create<{ counts: SessionUnreadCounts }>(() => ({ counts: new Map() }));

export const getSessionUnreadCountSnapshot = (): SessionUnreadCounts => useCounts.getState().counts;

export const subscribeSessionUnreadCounts: (listener: () => void) => () => void =
  useCounts.subscribe;

export const useSessionUnreadCounts = (): SessionUnreadCounts => useCounts(({ counts }) => counts);

export const useSessionUnreadCount = (sessionId: string): number =>
  useCounts(({ counts }) => counts.get(sessionId) ?? 0);

/** The conversations that the person has open. */
const views = new Set<{ sessionId: string }>();

/**
 * Marks all messages of a session as read while the person has its conversation open. Only the person's own
 * "mark as unread" can then make the session unread.
 */
export function asReadWhileOnShow(session: Session): Session {
  const { id, userState, attentionCount, lastAttentionId } = session;
  const isOnShow = [...views].some(({ sessionId }) => sessionId === id);
  if (!isOnShow || !userState) return session;
  const read = { lastReadAttentionCount: attentionCount, lastReadAttentionId: lastAttentionId };
  return { ...session, userState: { ...userState, ...read } };
}

const countUnread = (session: Session): number =>
  countSessionUnreadVisibleMessages({ session: asReadWhileOnShow(session) });

export const isShownUnread = (session: Session): boolean => countUnread(session) > 0;

/** Whether a changed session adds the same number to the same lists as before. */
export const hasSameUnreadCount = (before: Session | undefined, after: Session): boolean =>
  before === after ||
  (!!before && hasSameVisibility(before, after) && countUnread(before) === countUnread(after));

/** Counts the unread messages again. Components are drawn again only when a count has changed. */
export function refreshSessionUnreadCounts(sessions: readonly Session[]): void {
  const counts = new Map(sessions.map((session) => [session.id, countUnread(session)]));
  if (!shallow(counts, useCounts.getState().counts)) useCounts.setState({ counts });
}

/** Counts the session's messages as read until the returned function is called. */
export function showSessionAsRead(sessionId: string): () => void {
  const refresh = () => refreshSessionUnreadCounts(useSessionsStore.getState().sessions);
  const view = { sessionId };
  views.add(view);
  refresh();
  return () => {
    views.delete(view);
    refresh();
  };
}

export const sumUnreadCounts = (
  sessions: readonly Session[],
  counts: SessionUnreadCounts,
): number => sessions.reduce((sum, { id }) => sum + (counts.get(id) ?? 0), 0);

/** The number at the back button of a project's screen: the unread messages of all other projects. */
export function getOtherProjectsUnreadCount(
  sessions: readonly Session[],
  { machineId, workDir }: Pick<Session, 'machineId' | 'workDir'>,
  counts: SessionUnreadCounts,
): number {
  const ownKey = buildProjectKey(machineId, workDir);
  let sum = 0;
  for (const [key, others] of sessionsByProject(sessions)) {
    if (key !== ownKey) sum += sumUnreadCounts(others, counts);
  }
  return sum;
}

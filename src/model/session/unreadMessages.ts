import type { Session } from '@/model/session/session';
import { hasSessionUnread, isWaitingWorker } from '@/model/session/sessionList';

/**
 * Returns how many new messages a session has, and at least 1 if it is unread: the user may have marked it as
 * unread although it has no new messages. A worker that waits for an answer is unread until it has one, even if
 * the user has seen the question.
 */
export function countSessionUnreadVisibleMessages({ session }: { session: Session }): number {
  if (!hasSessionUnread(session)) return Number(isWaitingWorker(session));
  const read = session.userState?.lastReadAttentionCount ?? 0;
  return Math.max(1, (session.attentionCount ?? 0) - read);
}

export const countUnreadVisibleMessages = ({
  sessions,
}: {
  sessions: readonly Session[];
}): number =>
  sessions.reduce((sum, session) => sum + countSessionUnreadVisibleMessages({ session }), 0);

/** An unread room counts as 1, however many of its messages are unread. */
export const countUnreadRooms = (rooms: readonly { unreadCount?: number }[]): number =>
  rooms.filter(({ unreadCount = 0 }) => unreadCount > 0).length;

import type { Session } from '@/model/session/session';
import { hasSessionUnread } from '@/model/session/sessionList';

/** An unread session counts at least 1, also when it is unread only by a mark of the user. */
export function countSessionUnreadVisibleMessages({ session }: { session: Session }): number {
  if (!hasSessionUnread(session)) return 0;
  const read = session.userState?.lastReadAttentionCount ?? 0;
  return Math.max(1, (session.attentionCount ?? 0) - read);
}

export const countUnreadVisibleMessages = ({
  sessions,
}: {
  sessions: readonly Session[];
}): number =>
  sessions.reduce((sum, session) => sum + countSessionUnreadVisibleMessages({ session }), 0);

/** A room counts once, however much is unread in it. */
export const countUnreadRooms = (rooms: readonly { unreadCount?: number }[]): number =>
  rooms.filter(({ unreadCount = 0 }) => unreadCount > 0).length;

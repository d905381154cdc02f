import { useEffect, useMemo, useState } from 'react';
import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import type { Session } from '@/model/session/session';
import { type SessionsStore, useSessionsStore } from '@/model/stores/sessionsStore';
import {
  hasSameUnreadCount,
  refreshSessionUnreadCounts,
  useSessionUnreadCounts,
} from '@/projects/sessionUnreadCounts';
import { useListedRooms } from '@/rooms/useListedRooms';
import {
  getUnreadNavigationSummary,
  type UnreadNavigationSummary,
} from '@/shell/badge/unreadSummary';

export async function syncSessionUnreadProjection(
  sessions: readonly Session[],
  { refresh = refreshSessionUnreadCounts, scheduleBadge = scheduleNativeBadgeSync } = {},
): Promise<void> {
  await refresh(sessions);
  scheduleBadge();
}

/**
 * Returns a selector of all sessions. While an agent works, its session changes many times a second. The
 * selected list is replaced only when sessions are added, removed or moved, or when another number has to be
 * shown.
 */
export function createUnreadSelector() {
  let kept: readonly Session[] = [];
  let seen = kept;
  return ({ sessions }: Pick<SessionsStore, 'sessions'>): readonly Session[] => {
    const isCountedAlike =
      sessions.length === seen.length &&
      sessions.every((session, at) => hasSameUnreadCount(seen[at], session));
    if (!isCountedAlike) kept = sessions;
    seen = sessions;
    return kept;
  };
}

/** Returns the sessions, and updates their unread counts and the number on the app's icon. */
export function useSessionUnreadProjection(): readonly Session[] {
  const [select] = useState(createUnreadSelector);
  const sessions = useSessionsStore(select);
  useEffect(() => {
    syncSessionUnreadProjection(sessions).catch(() => {});
  }, [sessions]);
  return sessions;
}

export function useUnreadNavigation(): UnreadNavigationSummary {
  const sessions = useSessionUnreadProjection();
  const rooms = useListedRooms();
  const counts = useSessionUnreadCounts();

  return useMemo(
    () => getUnreadNavigationSummary(sessions, rooms, counts),
    [sessions, rooms, counts],
  );
}

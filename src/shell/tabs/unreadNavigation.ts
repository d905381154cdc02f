import { useEffect, useMemo, useState } from 'react';
import { scheduleNativeBadgeSync } from '@/model/account/badgeRequests';
import type { Session } from '@/model/session/session';
import { type SessionsStore, useSessionsStore } from '@/model/stores/sessionsStore';
import { refreshSessionUnreadCounts, useSessionUnreadCounts } from '@/projects/sessionUnreadCounts';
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
 * The values that decide what is unread in a session. While an agent works, its session changes many times
 * a second, but these values seldom change.
 */
const unreadStateOf = ({
  id,
  agentIdentityId,
  attentionCount,
  lastAttentionId,
  userState,
}: Session): string =>
  [
    id,
    agentIdentityId,
    attentionCount ?? 0,
    lastAttentionId,
    // Nothing is unread in a session until the user's state in it is known.
    userState ? (userState.lastReadAttentionCount ?? 0) : '',
    userState?.lastReadAttentionId,
    userState?.manualUnread ? 1 : 0,
  ].join(':');

const isUnreadStateEqual = (before: readonly Session[], after: readonly Session[]): boolean =>
  before.length === after.length &&
  before.every((held, at) => {
    const next = after[at] ?? held;
    return next === held || unreadStateOf(next) === unreadStateOf(held);
  });

/**
 * Returns all sessions. The list is replaced only when something becomes read or unread, or when a session
 * is added or removed.
 */
function useSessionsForUnread(): readonly Session[] {
  const [select] = useState(() => {
    let kept: readonly Session[] = [];
    let seen = kept;
    return ({ sessions }: SessionsStore) => {
      if (sessions !== seen && !isUnreadStateEqual(seen, sessions)) kept = sessions;
      seen = sessions;
      return kept;
    };
  });
  return useSessionsStore(select);
}

/** Returns the sessions, and updates their unread counts and the number on the app's icon. */
export function useSessionUnreadProjection(): readonly Session[] {
  const sessions = useSessionsForUnread();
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

import { useEffect, useMemo } from 'react';
import { scheduleNativeBadgeSync } from '@/model/badgeRequests';
import { filterProjectSessions } from '@/model/projectGroups';
import type { Session } from '@/model/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { countUnreadRooms } from '@/model/unreadMessages';
import {
  refreshSessionUnreadCounts,
  type SessionUnreadCounts,
  sumUnreadCounts,
  useSessionUnreadCounts,
} from '@/projects/sessionUnreadCounts';
import { useListedRooms } from '@/rooms/useListedRooms';

export interface UnreadNavigationSummary {
  projectSessionCount: number;
  agentSessionCount: number;
  /** Rooms with something unread. */
  roomMessageCount: number;
  tabs: { projects: number; rooms: number; agents: number };
}

export function getUnreadNavigationSummary(
  sessions: readonly Session[],
  rooms: readonly { unreadCount?: number }[],
  counts: SessionUnreadCounts,
): UnreadNavigationSummary {
  const projectSessionCount = sumUnreadCounts(filterProjectSessions(sessions), counts);
  const roomMessageCount = countUnreadRooms(rooms);
  return {
    projectSessionCount,
    agentSessionCount: 0,
    roomMessageCount,
    tabs: { projects: projectSessionCount, rooms: roomMessageCount, agents: 0 },
  };
}

export async function syncSessionUnreadProjection(
  sessions: readonly Session[],
  { refresh = refreshSessionUnreadCounts, scheduleBadge = scheduleNativeBadgeSync } = {},
): Promise<void> {
  await refresh(sessions);
  scheduleBadge();
}

/** A working agent changes its session many times a second; this changes only with what is read. */
const readStateOf = ({ id, attentionCount, lastAttentionId, userState }: Session): string =>
  [
    id,
    attentionCount ?? 0,
    lastAttentionId,
    // Nothing is unread in a session until the user's state in it is known.
    userState ? (userState.lastReadAttentionCount ?? 0) : '',
    userState?.lastReadAttentionId,
    userState?.manualUnread ? 1 : 0,
  ].join(':');

/** The numbers on the tabs. Keeps the sessions' own counts and the app's icon in step as well. */
export function useUnreadNavigation(): UnreadNavigationSummary {
  const sessions = useSessionsStore((state) => state.sessions);
  const rooms = useListedRooms();
  const counts = useSessionUnreadCounts();
  const readState = useMemo(() => sessions.map(readStateOf).join('|'), [sessions]);

  // biome-ignore lint/correctness/useExhaustiveDependencies(readState): only it can change a count
  useEffect(() => {
    syncSessionUnreadProjection(useSessionsStore.getState().sessions).catch(() => {});
  }, [readState]);

  return useMemo(
    () => getUnreadNavigationSummary(sessions, rooms, counts),
    [sessions, rooms, counts],
  );
}

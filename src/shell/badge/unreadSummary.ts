import { filterProjectSessions } from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import { isProjectVisibleSession } from '@/model/session/sessionList';
import { countUnreadRooms, countUnreadVisibleMessages } from '@/model/session/unreadMessages';
import {
  asReadWhileOnShow,
  type SessionUnreadCounts,
  sumUnreadCounts,
} from '@/projects/sessionUnreadCounts';
import type { MobileRootTab } from '@/shell/tabs/mobileRootTab';

export interface UnreadNavigationSummary {
  projectSessionCount: number;
  agentSessionCount: number;
  /** The number of rooms with unread messages. */
  roomMessageCount: number;
  tabs: Record<Exclude<MobileRootTab, 'settings'>, number>;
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

/**
 * The number on the app's icon: the sum of the numbers on the tabs, counted from the stored lists, because
 * perhaps no screen is open.
 */
export function countUnreadForIcon(
  sessions: readonly Session[],
  rooms: readonly { unreadCount?: number }[],
): number {
  // Lists get no internal sessions except workers, so other internal sessions hide nothing there.
  const listed = filterProjectSessions(sessions.filter(isProjectVisibleSession));
  return (
    countUnreadVisibleMessages({ sessions: listed.map(asReadWhileOnShow) }) +
    countUnreadRooms(rooms)
  );
}

import { useMemo, useState, useSyncExternalStore } from 'react';
import { useDesktopMachineListModel } from '@/desktop/machines/useDesktopMachineListModel';
import { useDesktopRoomListModel } from '@/desktop/rooms/list/useDesktopRoomListModel';
import { useListAnswer } from '@/model/account/listAnswers';
import type { ProjectGroup } from '@/model/project/projectGroups';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getProjectPrefsSnapshot, subscribeProjectPrefs } from '@/projects/projectPrefs';
import { useSessionUnreadCounts } from '@/projects/sessionUnreadCounts';
import { useVisibleProjectRecords } from '@/projects/useVisibleProjectRecords';
import { createProjectBranches, listProjectSessions } from './projects/projectNavigation';
import { createSidebarTree, type SidebarFileRow } from './sidebarTree';
import { useAgentSidebarModel } from './useAgentSidebarModel';
import { useDesktopSidebarWindowState } from './useDesktopSidebarWindowState';

export type FileRowsFor = (project: ProjectGroup) => readonly SidebarFileRow[] | undefined;

/** All that the sidebar lists, from the account's stores and what the window remembers. */
export function useSidebarTree(accountId: string, fileRowsFor?: FileRowsFor) {
  const sessions = useSessionsStore((state) => state.sessions);
  const sessionsLoading = useSessionsStore((state) => state.loading);
  const records = useVisibleProjectRecords();
  const { machines, surface } = useDesktopMachineListModel();
  const unreadCounts = useSessionUnreadCounts();
  const prefs = useSyncExternalStore(subscribeProjectPrefs, getProjectPrefsSnapshot);
  const rooms = useDesktopRoomListModel();
  const agents = useAgentSidebarModel();

  // Projects come a moment after their machines: until then none are listed, not none at all.
  const answer = useListAnswer('machines', 'projects', 'sessions');
  const holdsNone = machines.length === 0 || records.length + sessions.length === 0;
  const isWithoutHost = sessionsLoading && (surface === 'error' || surface === 'forbidden');
  const projectsFailed = holdsNone && (answer === 'failed' || isWithoutHost);
  const projectsLoading =
    !projectsFailed &&
    (sessionsLoading || surface === 'initial-loading' || (holdsNone && answer === 'awaited'));
  const isLoaded = !projectsLoading && !rooms.loading && agents.state !== 'initial-loading';
  const view = useDesktopSidebarWindowState(accountId, isLoaded);
  const { navigation } = view;
  const { expandedKeys, visibleSessionCounts } = navigation;

  const [listBranches] = useState(createProjectBranches);
  const branches = useMemo(
    () =>
      listBranches({
        sessions,
        records,
        machines,
        unreadCounts,
        isPinned: (key) => !!prefs[key]?.pinnedAt,
        expandedKeys,
        visibleSessionCounts,
        fileRowsFor,
      }),
    [
      listBranches,
      sessions,
      records,
      machines,
      unreadCounts,
      prefs,
      expandedKeys,
      visibleSessionCounts,
      fileRowsFor,
    ],
  );
  const projectSessions = useMemo(
    () => listProjectSessions(sessions, machines),
    [sessions, machines],
  );
  const [buildTree] = useState(createSidebarTree);
  const items = buildTree({
    projectsOpen: navigation.projectsOpen,
    projectsLoading,
    projectsFailed,
    projectBranches: branches,
    roomsOpen: navigation.roomsOpen,
    roomsLoading: rooms.loading,
    roomsFailed: rooms.failed,
    pendingRequests: rooms.pendingRequests,
    rooms: rooms.rooms,
    agentsOpen: navigation.agentsOpen,
    agents: agents.agents,
    agentsState: agents.state,
  });
  return { items, branches, projectSessions, projectsLoading, machines, rooms, agents, view };
}

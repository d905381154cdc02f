import { type RefObject, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { View } from 'react-native';
import { agentHref } from '@/agents/agentRoutes';
import { desktopLaunchContext } from '@/desktop/projects/launch/desktopLaunchContext';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { removeProject } from '@/projects/list/projectRemoval';
import { setProjectPinned } from '@/projects/projectPrefs';
import { accountRuntime } from '@/sync/account/accountRuntime';
import type { ToastType } from '@/ui/status/Toast';
import { useLatest } from '@/ui/useLatest';
import type { useSidebarPlace } from './place/useSidebarPlace';
import { SESSIONS_PER_STEP } from './projects/projectNavigation';
import type { SidebarActions } from './rows/SidebarRow';
import type { SidebarDialogsHandle } from './SidebarDialogs';
import type { useSidebarTree } from './useSidebarTree';

interface ActionContext extends Pick<SidebarActions, 'deleteSession' | 'drawFileRow'> {
  tree: ReturnType<typeof useSidebarTree>;
  currentPlace: ReturnType<typeof useSidebarPlace>;
  dialogs: RefObject<SidebarDialogsHandle | null>;
  showToast(message: string, type: ToastType): void;
  openRoom(roomId: string): void;
  openRoomMenu(): void;
  addRoomButton: RefObject<View | null>;
}

export function useSidebarActions(context: ActionContext): SidebarActions {
  const { tree, dialogs, showToast, openRoom, addRoomButton, drawFileRow } = context;
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const latest = useLatest(context);
  const { change, setProjectExpanded, setSectionExpanded } = tree.view;
  const { accountId, togglePin, removeRoom, retry } = tree.rooms;
  const { retry: retryAgents, togglePin: toggleAgentPin } = tree.agents;

  return useMemo(
    () => ({
      toggleSection(section, expanded) {
        if (section !== 'machines') setSectionExpanded(section, expanded);
      },
      addTo(section) {
        if (section === 'projects') useSheetsStore.getState().openMachinePicker();
        else if (section === 'rooms') latest().openRoomMenu();
        else router.navigate('/(main)/agents/new');
      },
      addRoomButton,

      toggleProject: ({ project, expanded }) => setProjectExpanded(project.key, !expanded),
      startSession({ project, offline }) {
        if (offline) return showToast(t('machine_offline_error'), 'error');
        useSheetsStore.getState().openProjectLaunch(desktopLaunchContext(project));
      },
      togglePin: ({ project, pinned }) => setProjectPinned(project.key, !pinned),
      removeProject(project) {
        const { pathname, projectKey } = latest().currentPlace;
        removeProject(project, accountRuntime).then(
          () => {
            // If the open page still belongs to the removed project, another page opens.
            if (projectKey === project.key && latest().currentPlace.pathname === pathname) {
              router.replace('/(main)');
            }
            showToast(t('remove_project'), 'success');
          },
          (error) => showToast(t(failureKey(error, 'remove_project_failed')), 'error'),
        );
      },
      showMoreSessions({ project: { key }, visibleSessionCount }) {
        const count = visibleSessionCount + SESSIONS_PER_STEP;
        change((navigation) => ({
          ...navigation,
          visibleSessionCounts: { ...navigation.visibleSessionCounts, [key]: count },
        }));
      },

      renameSession: (session) => dialogs.current?.renameSession(session),
      deleteSession: (sessionId) => latest().deleteSession(sessionId),
      rooms: { accountId, togglePin, removeRoom, retry },
      showRoomDialog: (dialog) => dialogs.current?.showRoomDialog(dialog),
      openRoom,
      openAgent: (agentId) => router.navigate(agentHref(agentId)),
      toggleAgentPin,
      retryAgents,
      drawFileRow,
    }),
    [
      t,
      router,
      latest,
      dialogs,
      showToast,
      openRoom,
      addRoomButton,
      drawFileRow,
      change,
      setProjectExpanded,
      setSectionExpanded,
      accountId,
      togglePin,
      removeRoom,
      retry,
      toggleAgentPin,
      retryAgents,
    ],
  );
}

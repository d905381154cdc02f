import { type ReactNode, type RefObject, useCallback } from 'react';
import { StyleSheet, View } from 'react-native';
import { keepsCursor } from '@/chat/composer/field/pageConversations';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { roomWorkspaceHref } from '@/rooms/roomNavigation';
import { useAuthStore } from '@/service/sign-in/authStore';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { RecordList } from '@/ui/list/RecordList';
import { Toast, useToast } from '@/ui/status/Toast';
import { themedStyles } from '@/ui/theme/themedStyles';
import { findActiveItemKey } from './place/activeSidebarItem';
import { useActiveItemInView } from './place/useActiveItemInView';
import { useOpenActiveSection } from './place/useOpenActiveSection';
import { useSidebarPlace } from './place/useSidebarPlace';
import { useProjectReveal } from './projects/useProjectReveal';
import { SidebarRow } from './rows/SidebarRow';
import type { SidebarDialogsHandle } from './SidebarDialogs';
import { SidebarFooter } from './SidebarFooter';
import type { SidebarFileRow, SidebarTreeItem } from './sidebarTree';
import { useMouseOver } from './useMouseOver';
import { useSessionShortcuts } from './useSessionShortcuts';
import { useSidebarActions } from './useSidebarActions';
import { type FileRowsFor, useSidebarTree } from './useSidebarTree';

interface Props {
  width: number;
  /** Called after the person has confirmed the deletion. */
  onDeleteSession(sessionId: string): void;
  dialogs: RefObject<SidebarDialogsHandle | null>;
  addRoomButton: RefObject<View | null>;
  /** Returns the rows of a project's files. `drawFileRow` draws them. */
  fileRowsFor?: FileRowsFor;
  drawFileRow?(row: SidebarFileRow, machineId: string): ReactNode;
}

/** The desktop's navigation: projects, rooms and agents in one list. Use the account's id as its `key`. */
export function DesktopSidebar({ width, dialogs, addRoomButton, ...props }: Props) {
  const { onDeleteSession, fileRowsFor, drawFileRow } = props;
  const styles = useStyles();
  const router = useDesktopNavigationRouter();
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const openRoom = useCallback(
    (roomId: string) => router.navigate(roomWorkspaceHref(roomId)),
    [router],
  );
  // If rows moved under the mouse, a press could meet another row than the one at which the person has looked.
  const [keepsOrder, mouseListeners] = useMouseOver();
  const tree = useSidebarTree(accountId, keepsOrder, fileRowsFor);
  const { items, branches, projectSessions, view } = tree;
  const currentPlace = useSidebarPlace(projectSessions);
  const { pathname, ...place } = currentPlace;
  const { toast, toastCount, showToast, hideToast } = useToast();

  useOpenActiveSection(pathname, view.change);
  const { projectKey, sessionId } = place;
  const ready = !tree.projectsLoading;
  useProjectReveal({ accountId, pathname, projectKey, sessionId, branches, ready }, view.change);
  useSessionShortcuts(pathname, projectSessions);
  const activeKey = findActiveItemKey(items, place);
  const onRowsInView = useActiveItemInView({ items, activeKey, pathname }, view.listRef);

  const actions = useSidebarActions({
    tree,
    currentPlace,
    dialogs,
    showToast,
    openRoom,
    addRoomButton,
    drawFileRow,
    deleteSession: onDeleteSession,
    openRoomMenu() {
      view.change((navigation) =>
        navigation.roomsOpen ? navigation : { ...navigation, roomsOpen: true },
      );
      dialogs.current?.showRoomDialog({ kind: 'menu' });
    },
  });
  const renderRow = useCallback(
    // The list reuses a row for another item. The key makes React create a new row, so that a menu
    // of the old item does not stay open.
    ({ item }: { item: SidebarTreeItem }) => (
      <SidebarRow key={item.key} item={item} actions={actions} />
    ),
    [actions],
  );

  return (
    <View {...keepsCursor} {...mouseListeners} style={[styles.sidebar, { width }]}>
      <DesktopSidebarChrome />
      <RecordList
        ref={view.listRef}
        data={items}
        keyExtractor={keyOf}
        getItemType={kindOf}
        renderItem={renderRow}
        onViewableItemsChanged={onRowsInView}
        {...view.listProps}
        testID="desktop-sidebar-navigation-list"
      />
      <SidebarFooter machines={tree.machines} />
      {toast && <Toast key={toastCount} visible {...toast} onHide={hideToast} />}
    </View>
  );
}

export const isMacDesktopChrome = (userAgent = globalThis.navigator?.userAgent ?? ''): boolean =>
  /macintosh|mac os x/i.test(userAgent);

/** Leaves space for the window buttons, which macOS draws over the sidebar's corner. */
export function DesktopSidebarChrome() {
  if (!isMacDesktopChrome()) return null;
  return (
    <View
      style={{ height: desktopControlMetrics.headerHeight, zIndex: 20 }}
      testID="desktop-sidebar-chrome"
    />
  );
}

const keyOf = ({ key }: SidebarTreeItem) => key;
const kindOf = ({ kind }: SidebarTreeItem) => kind;

const useStyles = themedStyles((colors) => ({
  sidebar: {
    height: '100%',
    borderRightWidth: StyleSheet.hairlineWidth,
    borderRightColor: colors.groupedSeparator,
    backgroundColor: colors.sidebarBackground,
  },
}));

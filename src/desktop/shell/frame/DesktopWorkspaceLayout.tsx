import { usePathname } from 'expo-router';
import { type ComponentProps, type ReactNode, useCallback, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, useWindowDimensions, View } from 'react-native';
import { DesktopProjectFilePreviewPanel } from '@/desktop/files/DesktopProjectFilePreviewPanel';
import { useDesktopProjectFilesController } from '@/desktop/files/DesktopProjectFilesController';
import { useProjectFileRows } from '@/desktop/files/useProjectFileRows';
import { DesktopScrollbarStyles } from '@/desktop/shell/frame/DesktopScrollbarStyles';
import { NavigationRail } from '@/desktop/shell/frame/NavigationRail';
import { useNavigationPane } from '@/desktop/shell/frame/useNavigationPane';
import { DesktopSidebar } from '@/desktop/sidebar/DesktopSidebar';
import { SidebarDialogs, type SidebarDialogsHandle } from '@/desktop/sidebar/SidebarDialogs';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { isDesktopSettingsPathname } from '@/desktop/window/place/recoveryHref';
import { useFocusOnPage } from '@/desktop/window/place/useFocusOnPage';
import { useRememberedPlace } from '@/desktop/window/place/useRememberedPlace';
import { useSettingsFocus } from '@/desktop/window/place/useSettingsFocus';
import { DesktopSidebarResizeHandle } from '@/desktop/window/resize/DesktopSidebarResizeHandle';
import { useWidthPreview } from '@/desktop/window/resize/useWidthPreview';
import {
  DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH,
  getCompactDesktopSidebarWidth,
  getDesktopSidebarWidth,
} from '@/desktop/window/sidebarWidth';
import {
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';
import { type DesktopHostCommand, getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { useAuthStore } from '@/service/sign-in/authStore';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useLatest } from '@/ui/useLatest';
import { useModelState } from '@/ui/useModel';

/**
 * A window of at least this width shows an open file beside the page. In a narrower window, the file hides
 * the page.
 */
const FILE_BESIDE_FROM = 1120;

interface Props {
  onDeleteSession: (sessionId: string) => void;
  /** The route's screen. It stays mounted while a file replaces it. */
  children: ReactNode;
}

/** The frame of every signed-in screen: the navigation, the screen, and an open project file. */
export function DesktopWorkspaceLayout({ onDeleteSession, children }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const router = useDesktopNavigationRouter();
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const pathname = usePathname();
  const settingsOpen = isDesktopSettingsPathname(pathname);
  const { width: windowWidth } = useWindowDimensions();
  const pane = useNavigationPane(accountId, settingsOpen);
  const files = useDesktopProjectFilesController();
  const showsFile = useModelState(files, ({ preview }) => preview !== null) && !settingsOpen;
  const fileBeside = windowWidth >= FILE_BESIDE_FROM;

  const fileRows = useProjectFileRows();
  const dialogs = useRef<SidebarDialogsHandle>(null);
  const addRoomButton = useRef<View>(null);
  const sidebar = { onDeleteSession, dialogs, addRoomButton, ...fileRows };

  /** While the navigation covers the content, neither the Tab key nor a screen reader reaches the content. */
  const coverable = useCallback(
    (view: View | null) => {
      if (view) (view as unknown as HTMLElement).inert = pane.overlayOpen;
    },
    [pane.overlayOpen],
  );

  useRememberedPlace(accountId, settingsOpen);
  useSettingsFocus(settingsOpen);
  useFocusOnPage(pathname);
  useHostCommands({
    'open-settings': () => router.navigate('/(main)/profile'),
    'toggle-sidebar': pane.toggle,
  });

  return (
    <View style={styles.row}>
      <DesktopScrollbarStyles />
      {settingsOpen ? null : pane.showsSidebar ? (
        <FullSidebar
          key={accountId}
          accountId={accountId}
          windowWidth={windowWidth}
          sidebar={sidebar}
        />
      ) : (
        <NavigationRail overlayOpen={pane.overlayOpen} onToggle={pane.toggle} />
      )}
      <View
        key="content"
        ref={coverable}
        testID={settingsOpen ? 'desktop-settings-surface' : 'desktop-workspace-surface'}
        // The page is hidden but stays mounted, so that typed text is still there when the file closes.
        aria-hidden={showsFile && !fileBeside}
        style={[styles.content, showsFile && !fileBeside && styles.covered]}
      >
        {children}
      </View>
      {showsFile && (
        <View
          key="file"
          ref={coverable}
          style={fileBeside ? { width: Math.min(480, windowWidth * 0.44) } : styles.content}
        >
          <DesktopProjectFilePreviewPanel />
        </View>
      )}
      {pane.overlayOpen && (
        <>
          <Pressable
            accessibilityLabel={t('desktop_hide_navigation')}
            tabIndex={-1}
            onPress={pane.dismissOverlay}
            testID="desktop-navigation-dismiss"
            style={styles.scrim}
          />
          <View aria-modal testID="desktop-workspace-sidebar" style={styles.overlay}>
            <DesktopSidebar
              key={accountId}
              width={getCompactDesktopSidebarWidth(windowWidth)}
              {...sidebar}
            />
          </View>
        </>
      )}
      <SidebarDialogs key={`dialogs:${accountId}`} ref={dialogs} addRoomButton={addRoomButton} />
    </View>
  );
}

/** Runs the commands of the shell's menu and its keyboard shortcuts. */
function useHostCommands(actions: Record<DesktopHostCommand, () => void>): void {
  const latest = useLatest(actions);
  useEffect(
    () =>
      getDesktopControlBridge()?.app?.subscribeCommands?.(({ command }) => {
        if (Object.hasOwn(latest(), command)) latest()[command]();
      }),
    [latest],
  );
}

interface FullSidebarProps {
  accountId: string;
  windowWidth: number;
  sidebar: Omit<ComponentProps<typeof DesktopSidebar>, 'width'>;
}

function FullSidebar({ accountId, windowWidth, sidebar }: FullSidebarProps) {
  const styles = useStyles();
  const chosen = useDesktopWindowState(accountId, ({ panels }) => panels.navigationWidth);
  const [preview, setPreview] = useWidthPreview(`${windowWidth}`);
  const width = getDesktopSidebarWidth(windowWidth, preview ?? chosen);
  return (
    <View testID="desktop-workspace-sidebar" style={[styles.sidebar, { width }]}>
      <DesktopSidebar width={width} {...sidebar} />
      <DesktopSidebarResizeHandle
        key={windowWidth}
        width={width}
        windowWidth={windowWidth}
        onPreview={setPreview}
        onCommit={(committed) => desktopShellWindowState.setNavigationWidth(accountId, committed)}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { flex: 1, flexDirection: 'row' },
  /** The sidebar's resize handle reaches into the content, and has to lie above it. */
  sidebar: { zIndex: 1 },
  content: { flex: 1, minWidth: 0 },
  covered: { display: 'none' },
  scrim: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH,
    zIndex: 10,
    backgroundColor: 'rgba(15, 23, 42, 0.18)',
  },
  overlay: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: DESKTOP_COMPACT_NAVIGATION_RAIL_WIDTH,
    zIndex: 20,
    backgroundColor: colors.sidebarBackground,
    boxShadow: '12px 0px 32px rgba(0, 0, 0, 0.16)',
  },
}));

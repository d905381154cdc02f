import { useGlobalSearchParams, usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { shouldUseCompactDesktopNavigation } from '@/desktop/window/sidebarWidth';
import {
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { focusWebModal } from '@/platform/modal/webModalFocus';
import { elementWithTestId, focusTestId } from '@/ui/desktop/focusTestId';
import { useEscapeKey } from '@/ui/modal/useModalFocus';

/**
 * What stands left of the content: the sidebar or a rail, and in a narrow window the rail with the
 * sidebar above the content for as long as one stays on the same page.
 */
export function useNavigationPane(accountId: string, settingsOpen: boolean) {
  const isCompact = shouldUseCompactDesktopNavigation(useWindowDimensions().width);
  const sidebarVisible = useDesktopWindowState(
    accountId,
    ({ navigation }) => navigation.sidebarVisible,
  );
  // Rooms differ in their query alone.
  const place = usePathname() + JSON.stringify(useGlobalSearchParams());
  const [openedAt, setOpenedAt] = useState<string | null>(null);
  const overlayOpen = isCompact && !settingsOpen && openedAt === place;
  if (openedAt !== null && !overlayOpen) setOpenedAt(null);

  useFocusAfterToggle(sidebarVisible, !isCompact && !settingsOpen);
  useFocusInOverlay(overlayOpen);

  function dismissOverlay(): void {
    setOpenedAt(null);
    focusTestId('desktop-navigation-toggle');
  }
  useEscapeKey(overlayOpen, dismissOverlay, { includeEditable: true });

  function toggle(): void {
    if (settingsOpen) return;
    if (isCompact) {
      setOpenedAt(overlayOpen ? null : place);
    } else {
      desktopShellWindowState.updateNavigation(accountId, (navigation) => ({
        ...navigation,
        sidebarVisible: !navigation.sidebarVisible,
      }));
    }
  }

  const showsSidebar = !isCompact && sidebarVisible;
  return { showsSidebar, overlayOpen, toggle, dismissOverlay };
}

/** The control that was pressed is gone: the focus goes to what came in its place. */
function useFocusAfterToggle(sidebarVisible: boolean, isWide: boolean): void {
  const was = useRef(sidebarVisible);
  useEffect(() => {
    if (was.current === sidebarVisible) return;
    was.current = sidebarVisible;
    if (!isWide) return;
    return sidebarVisible ? focusSidebar() : focusTestId('desktop-navigation-toggle');
  }, [sidebarVisible, isWide]);
}

function useFocusInOverlay(isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return;
    const stop = focusSidebar();
    return () => {
      stop();
      // The row that was chosen in it has gone along.
      requestAnimationFrame(() => {
        if (isFocusFree()) focusTestId('desktop-navigation-toggle');
      });
    };
  }, [isOpen]);
}

/** The sidebar has its rows only on the next frame. The result calls the waiting off. */
function focusSidebar(): () => void {
  const frame = requestAnimationFrame(() => {
    const sidebar = elementWithTestId('desktop-workspace-sidebar');
    focusWebModal(sidebar, sidebar?.querySelector('[aria-current]'));
  });
  return () => cancelAnimationFrame(frame);
}

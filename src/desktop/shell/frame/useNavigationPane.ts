import { useGlobalSearchParams, usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { conversationUse } from '@/chat/composer/field/pageConversations';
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
 * Decides what is shown on the left of the content: the sidebar, or a narrow rail if the sidebar is
 * hidden. A narrow window always shows the rail. Its button opens the sidebar above the content,
 * until the person goes to another page.
 */
export function useNavigationPane(accountId: string, settingsOpen: boolean) {
  const isCompact = shouldUseCompactDesktopNavigation(useWindowDimensions().width);
  const sidebarVisible = useDesktopWindowState(
    accountId,
    ({ navigation }) => navigation.sidebarVisible,
  );
  // The query is included, because the pages of all rooms have the same path.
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

/**
 * When the person shows or hides the sidebar, the pressed button disappears. So the focus moves to the
 * sidebar, or to the rail's button.
 */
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
      // If the person has pressed a row in the sidebar, the focus has disappeared with that row. The
      // rail's button then gets the focus, unless a conversation is going to get it.
      requestAnimationFrame(() => {
        if (isFocusFree() && !conversationUse.isRowClicked())
          focusTestId('desktop-navigation-toggle');
      });
    };
  }, [isOpen]);
}

/**
 * Moves the focus to the sidebar after one frame, when its rows exist. The returned function cancels this.
 */
function focusSidebar(): () => void {
  const frame = requestAnimationFrame(() => {
    const sidebar = elementWithTestId('desktop-workspace-sidebar');
    focusWebModal(sidebar, sidebar?.querySelector('[aria-current]'));
  });
  return () => cancelAnimationFrame(frame);
}

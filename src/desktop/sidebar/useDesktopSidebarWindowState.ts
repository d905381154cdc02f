import { useCallback } from 'react';
import type { DesktopShellNavigation } from '@/desktop/window/windowState/snapshot';
import {
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';
import { useNavigationScroll } from './place/useNavigationScroll';
import type { SidebarSection } from './sidebarTree';

export type NavigationChange = (navigation: DesktopShellNavigation) => DesktopShellNavigation;

/** Ties the sidebar to what the window remembers of it. `ready`: all of its lists are loaded. */
export function useDesktopSidebarWindowState(accountId: string, ready: boolean) {
  const navigation = useDesktopWindowState(accountId, (snapshot) => snapshot.navigation);
  const scroll = useNavigationScroll(accountId, ready);

  /** For what opens by itself: unlike a person's choice it is forgotten with the window. */
  const change = useCallback(
    (update: NavigationChange) => desktopShellWindowState.updateNavigation(accountId, update),
    [accountId],
  );
  const setProjectExpanded = useCallback(
    (projectKey: string, expanded: boolean) =>
      desktopShellWindowState.setProjectExpanded(accountId, projectKey, expanded),
    [accountId],
  );
  const setSectionExpanded = useCallback(
    (section: Exclude<SidebarSection, 'machines'>, expanded: boolean) =>
      desktopShellWindowState.setSectionExpanded(accountId, section, expanded),
    [accountId],
  );
  return { navigation, change, setProjectExpanded, setSectionExpanded, ...scroll };
}

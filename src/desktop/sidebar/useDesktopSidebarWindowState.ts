import { useCallback } from 'react';
import type { DesktopShellNavigation } from '@/desktop/window/windowState/snapshot';
import {
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';
import { useNavigationScroll } from './place/useNavigationScroll';
import type { SidebarSection } from './sidebarTree';

export type NavigationChange = (navigation: DesktopShellNavigation) => DesktopShellNavigation;

/** The sidebar's part of the window state. `ready` says whether all lists of the sidebar are loaded. */
export function useDesktopSidebarWindowState(accountId: string, ready: boolean) {
  const navigation = useDesktopWindowState(accountId, (snapshot) => snapshot.navigation);
  const scroll = useNavigationScroll(accountId, ready);

  /**
   * Changes the sidebar until the window closes, for example when the section of a new page opens by itself.
   */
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

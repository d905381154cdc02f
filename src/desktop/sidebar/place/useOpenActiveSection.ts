import { useEffect } from 'react';
import type { NavigationChange } from '@/desktop/sidebar/useDesktopSidebarWindowState';

/** Opens the sidebar's section that contains a newly opened page. Never closes a section. */
export function useOpenActiveSection(
  pathname: string,
  change: (update: NavigationChange) => void,
): void {
  useEffect(() => {
    const isRoom = pathname.includes('/spaces');
    const isProject = !isRoom && /\/chat\/|\/project/.test(pathname);
    const isAgent = pathname.includes('/agents');
    change((navigation) => {
      const next = {
        roomsOpen: navigation.roomsOpen || isRoom,
        projectsOpen: navigation.projectsOpen || isProject,
        agentsOpen: navigation.agentsOpen || isAgent,
      };
      const isSame =
        next.roomsOpen === navigation.roomsOpen &&
        next.projectsOpen === navigation.projectsOpen &&
        next.agentsOpen === navigation.agentsOpen;
      return isSame ? navigation : { ...navigation, ...next };
    });
  }, [pathname, change]);
}

import { useEffect, useRef, useState } from 'react';
import type { CurrentPlace } from '@/desktop/sidebar/place/activeSidebarItem';
import type { SidebarProjectBranch } from '@/desktop/sidebar/sidebarTree';
import type { NavigationChange } from '@/desktop/sidebar/useDesktopSidebarWindowState';
import { DesktopSidebarProjectReveal } from './projectReveal';
import { revealProject } from './revealProject';

interface Shown extends Pick<CurrentPlace, 'projectKey' | 'sessionId'> {
  accountId: string;
  pathname: string;
  branches: readonly SidebarProjectBranch[];
  ready: boolean;
}

/** After each navigation, opens the active project in the sidebar and lists the open session there. */
export function useProjectReveal(shown: Shown, change: (update: NavigationChange) => void): void {
  const { accountId, pathname, projectKey, sessionId, branches, ready } = shown;
  const [reveal] = useState(() => new DesktopSidebarProjectReveal());
  /**
   * The last page whose session was listed. This also happens at the start, when `reveal` opens no project. Otherwise the
   * sidebar would mark no row for the conversation that opens then.
   */
  const listedPath = useRef<string | null>(null);

  useEffect(() => {
    const branch = branches.find(({ project }) => project.key === projectKey);
    const isDue = reveal.take(accountId, pathname, projectKey, ready && !!branch);
    if (branches.length === 0) return;
    const index = branch?.sessions.findIndex(({ id }) => id === sessionId) ?? -1;
    const isWanted = branch && index >= 0 && (isDue || listedPath.current !== pathname);
    if (isWanted) listedPath.current = pathname;
    change((navigation) =>
      revealProject(navigation, {
        branches,
        ready,
        projectKey: isDue ? projectKey : null,
        session: isWanted ? { projectKey: branch.project.key, index } : null,
      }),
    );
  }, [reveal, accountId, pathname, projectKey, sessionId, branches, ready, change]);
}

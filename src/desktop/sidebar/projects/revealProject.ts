import type { SidebarProjectBranch } from '@/desktop/sidebar/sidebarTree';
import type { DesktopShellNavigation } from '@/desktop/window/windowState/snapshot';
import { initializeDesktopProjectExpansion } from './projectExpansion';
import { SESSIONS_PER_STEP } from './projectNavigation';

interface Reveal {
  branches: readonly SidebarProjectBranch[];
  /** Whether the lists are loaded. */
  ready: boolean;
  /** The project that has to be opened, if there is one. */
  projectKey: string | null;
  /** The session that has to be visible when its project is open. */
  session: { projectKey: string; index: number } | null;
}

/** Opens the project, and lists enough sessions to include `session`. Returns the same record if unchanged. */
export function revealProject(
  navigation: DesktopShellNavigation,
  { branches, ready, projectKey, session }: Reveal,
): DesktopShellNavigation {
  const projects = branches.map(({ project }) => project);
  let expandedKeys = initializeDesktopProjectExpansion(navigation.expandedKeys, projects, ready);
  if (projectKey && !expandedKeys[projectKey]) {
    expandedKeys = { ...expandedKeys, [projectKey]: true };
  }
  let { visibleSessionCounts } = navigation;
  if (session) {
    const { projectKey: key, index } = session;
    const isListed = index < (visibleSessionCounts[key] ?? SESSIONS_PER_STEP);
    if (!isListed) visibleSessionCounts = { ...visibleSessionCounts, [key]: index + 1 };
  }
  const isSame =
    expandedKeys === navigation.expandedKeys &&
    visibleSessionCounts === navigation.visibleSessionCounts;
  return isSame ? navigation : { ...navigation, expandedKeys, visibleSessionCounts };
}

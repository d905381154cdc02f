import type { SidebarProjectBranch } from '@/desktop/sidebar/sidebarTree';
import type { DesktopShellNavigation } from '@/desktop/window/windowState/snapshot';
import { initializeDesktopProjectExpansion } from './projectExpansion';
import { SESSIONS_PER_STEP } from './projectNavigation';

interface Reveal {
  branches: readonly SidebarProjectBranch[];
  /** Whether the lists are loaded. */
  ready: boolean;
  /** The project that has to be opened, even if the person has closed it. */
  projectKey: string | null;
  /** The session that has to be listed in its project. */
  session: { projectKey: string; index: number } | null;
}

/**
 * Opens the project, and lists enough sessions to include `session`. The session's project opens too, unless the person
 * has closed it. Returns the same record if unchanged.
 */
export function revealProject(
  navigation: DesktopShellNavigation,
  { branches, ready, projectKey, session }: Reveal,
): DesktopShellNavigation {
  const projects = branches.map(({ project }) => project);
  let expandedKeys = initializeDesktopProjectExpansion(navigation.expandedKeys, projects, ready);
  const isClosedByPerson =
    session && navigation.projectExpansionOverrides[session.projectKey] === false;
  const opened = projectKey ?? (isClosedByPerson ? null : session?.projectKey);
  if (opened && !expandedKeys[opened]) expandedKeys = { ...expandedKeys, [opened]: true };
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

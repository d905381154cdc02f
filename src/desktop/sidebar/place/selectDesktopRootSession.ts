import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import {
  filterProjectSessions,
  groupSessionsIntoProjects,
  sortProjects,
} from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import type { ProjectPrefs } from '@/projects/projectPrefs';

/** The session with which the workspace opens when it remembers no place. */
export function selectDesktopRootSession(account: {
  sessions: readonly Session[];
  machines: readonly Machine[];
  projects: readonly Project[];
  prefs: ProjectPrefs;
}): string | null {
  const names = new Map(account.machines.map(({ id, name }) => [id, name.trim()]));
  const sessions = filterProjectSessions(account.sessions);
  const groups = groupSessionsIntoProjects(sessions, account.projects).map((group) => ({
    ...group,
    machineName: names.get(group.machineId) || group.machineName,
  }));
  const isPinned = ({ key }: { key: string }) => !!account.prefs[key]?.pinnedAt;
  const [first] = sortProjects(groups, { isPinned });
  return first?.latestSessionId || sessions[0]?.id || null;
}

import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import { filterProjectSessions, groupSessionsIntoProjects } from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import { machineNameOf } from '@/projects/list/projectNames';
import { orderDesktopProjects } from '@/projects/list/projectOrder';
import type { ProjectPrefs } from '@/projects/projectPrefs';

/** The session that opens at the start if no place is remembered. */
export function selectDesktopRootSession(account: {
  sessions: readonly Session[];
  machines: readonly Machine[];
  projects: readonly Project[];
  prefs: ProjectPrefs;
}): string | null {
  const machines = new Map(account.machines.map((machine) => [machine.id, machine]));
  const sessions = filterProjectSessions(account.sessions);
  const groups = groupSessionsIntoProjects(sessions, account.projects).map((group) => ({
    ...group,
    machineName: machineNameOf(group, machines.get(group.machineId)),
  }));
  const [first] = orderDesktopProjects(groups, (key) => !!account.prefs[key]?.pinnedAt);
  return first?.latestSessionId || sessions[0]?.id || null;
}

import type { TFunction } from 'i18next';
import { sharedBy } from '@/machines/sharedBy';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import {
  filterProjectSessions,
  getProjectDisplayName,
  groupSessionsIntoProjects,
  sortProjects,
} from '@/model/project/projectGroups';
import type { Session } from '@/model/session/session';
import { joinFacts } from '@/model/text/joinFacts';
import { listedName } from '@/projects/session-row/untitled';

export type QuickSwitcherItem = { title: string; subtitle: string } & (
  | { kind: 'session' | 'machine'; id: string }
  | { kind: 'project'; machineId: string; workDir: string }
);

/** How many sessions, projects and machines are searched, and how many results are shown. */
const MOST = { sessions: 30, projects: 20, machines: 20, shown: 24 };

interface Account {
  sessions: readonly Session[];
  projects: readonly Project[];
  machines: readonly Pick<Machine, 'id' | 'name' | 'online' | 'role' | 'ownerName'>[];
}

/**
 * Sessions, then projects by their latest activity, then machines. "Project" and "Machine · Online" are the same in
 * every language, like the kind that is drawn in front of each row.
 */
export function listQuickSwitcherItems(
  account: Account,
  search: string,
  t: TFunction,
): QuickSwitcherItem[] {
  const owners = new Map(account.machines.map((machine) => [machine.id, sharedBy(machine, t)]));
  const machineNames = new Map(account.machines.map(({ id, name }) => [id, name]));
  const sessions = filterProjectSessions(account.sessions);
  const projects = sortProjects(groupSessionsIntoProjects(sessions, account.projects));

  const items: QuickSwitcherItem[] = [
    ...sessions.slice(0, MOST.sessions).map((session) => ({
      kind: 'session' as const,
      id: session.id,
      title: listedName(session, t),
      subtitle: joinFacts(
        machineNames.get(session.machineId) || session.machineName,
        owners.get(session.machineId),
        session.workDir,
      ),
    })),
    ...projects.slice(0, MOST.projects).map((project) => ({
      kind: 'project' as const,
      machineId: project.machineId,
      workDir: project.workDir,
      title: getProjectDisplayName(project),
      subtitle: joinFacts(
        project.machineName || machineNames.get(project.machineId) || 'Project',
        owners.get(project.machineId),
      ),
    })),
    ...account.machines.slice(0, MOST.machines).map(({ id, name, online }) => ({
      kind: 'machine' as const,
      id,
      title: name || t('machine'),
      subtitle: joinFacts(online ? 'Machine · Online' : 'Machine · Offline', owners.get(id)),
    })),
  ];

  const query = search.trim().toLowerCase();
  return items
    .filter(({ title, subtitle }) => `${title} ${subtitle}`.toLowerCase().includes(query))
    .slice(0, MOST.shown);
}

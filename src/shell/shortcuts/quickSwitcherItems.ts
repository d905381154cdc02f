import type { TFunction } from 'i18next';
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
import { quickSwitcherTexts as texts } from '@/shell/shortcuts/shortcutTexts';

export type QuickSwitcherItem = { title: string; subtitle: string } & (
  | { kind: 'session' | 'machine'; id: string }
  | { kind: 'project'; machineId: string; workDir: string }
);

/** How many sessions, projects and machines are searched, and how many results are shown. */
const MOST = { sessions: 30, projects: 20, machines: 20, shown: 24 };

interface Account {
  sessions: readonly Session[];
  projects: readonly Project[];
  machines: readonly Pick<Machine, 'id' | 'name' | 'online'>[];
}

/** Sessions, then projects by their latest activity, then machines. */
export function listQuickSwitcherItems(
  account: Account,
  search: string,
  t: TFunction,
): QuickSwitcherItem[] {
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
        session.workDir,
      ),
    })),
    ...projects.slice(0, MOST.projects).map((project) => ({
      kind: 'project' as const,
      machineId: project.machineId,
      workDir: project.workDir,
      title: getProjectDisplayName(project),
      subtitle: project.machineName || machineNames.get(project.machineId) || texts.project,
    })),
    ...account.machines.slice(0, MOST.machines).map(({ id, name, online }) => ({
      kind: 'machine' as const,
      id,
      title: name || t('machine'),
      subtitle: online ? texts.machineOnline : texts.machineOffline,
    })),
  ];

  const query = search.trim().toLowerCase();
  return items
    .filter(({ title, subtitle }) => `${title} ${subtitle}`.toLowerCase().includes(query))
    .slice(0, MOST.shown);
}

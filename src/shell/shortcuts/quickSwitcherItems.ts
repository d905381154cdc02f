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
import { sharedTitles } from '@/projects/list/projectNames';
import { listedName } from '@/projects/session-row/untitled';

/** `name` is the item's own name. For a project, `title` also has the machine's name. */
export type QuickSwitcherItem = { name: string; title: string; subtitle: string } & (
  | { kind: 'session' | 'machine'; id: string }
  | { kind: 'project'; machineId: string; workDir: string }
);

interface Account {
  sessions: readonly Session[];
  projects: readonly Project[];
  machines: readonly Pick<Machine, 'id' | 'name' | 'online' | 'role' | 'ownerName'>[];
}

type QuickSwitcherItems = Record<keyof Account, QuickSwitcherItem[]>;

/**
 * Everything that the quick switcher can open, projects by their latest activity. "Project" and "Machine · Online" are
 * the same in every language, like the kind that is drawn in front of each row.
 */
export function listQuickSwitcherItems(account: Account, t: TFunction): QuickSwitcherItems {
  const owners = new Map(account.machines.map((machine) => [machine.id, sharedBy(machine, t)]));
  const machineNames = new Map(account.machines.map(({ id, name }) => [id, name]));
  const sessions = filterProjectSessions(account.sessions);
  const projects = sortProjects(groupSessionsIntoProjects(sessions, account.projects));
  const shared = sharedTitles(projects.map((project) => getProjectDisplayName(project)));

  return {
    sessions: sessions.map((session) => {
      const name = listedName(session, t);
      const machine = machineNames.get(session.machineId) || session.machineName;
      const subtitle = joinFacts(machine, owners.get(session.machineId), session.workDir);
      return { kind: 'session', id: session.id, name, title: name, subtitle };
    }),
    projects: projects.map((project) => {
      const { machineId, workDir, dirName: name } = project;
      const title = getProjectDisplayName(project);
      const machine = project.machineName || machineNames.get(machineId) || 'Project';
      const subtitle = joinFacts(machine, owners.get(machineId), shared.has(title) && workDir);
      return { kind: 'project', machineId, workDir, name, title, subtitle };
    }),
    machines: account.machines.map(({ id, name: ownName, online }) => {
      const name = ownName || t('machine');
      const subtitle = joinFacts(online ? 'Machine · Online' : 'Machine · Offline', owners.get(id));
      return { kind: 'machine', id, name, title: name, subtitle };
    }),
  };
}

const MOST_SHOWN = 24;
const MOST_PROJECTS_WITHOUT_SEARCH = 20;

/**
 * Returns the rows to show: sessions, then projects, then machines. Sessions that have the searched text in their own
 * name come before those that are only found by their folder or machine.
 */
export function searchQuickSwitcherItems(
  { sessions, projects, machines }: QuickSwitcherItems,
  search: string,
): QuickSwitcherItem[] {
  const query = search.trim().toLowerCase();
  if (!query) {
    const firstProjects = projects.slice(0, MOST_PROJECTS_WITHOUT_SEARCH);
    return [...sessions, ...firstProjects, ...machines].slice(0, MOST_SHOWN);
  }
  const matches = (text: string) => text.toLowerCase().includes(query);
  const isNamed = ({ name }: QuickSwitcherItem) => matches(name);
  const all = new Set([...sessions.filter(isNamed), ...sessions, ...projects, ...machines]);
  const found = [...all].filter(({ title, subtitle }) => matches(`${title} ${subtitle}`));
  // The name of a project or machine also finds its sessions, perhaps hundreds. So up to half of the rows are kept for
  // projects and machines that have the searched name themselves. Of these, the shortest names come first: "api" finds
  // the project "api" also if many names like "billing-api" contain the word.
  const named = found
    .filter((item) => item.kind !== 'session' && isNamed(item))
    .sort((a, b) => a.name.length - b.name.length);
  const shown = new Set(named.slice(0, MOST_SHOWN / 2));
  for (const item of found) if (shown.size < MOST_SHOWN) shown.add(item);
  return found.filter((item) => shown.has(item));
}

import type { Project } from '@/model/project/project';
import type { Session } from '@/model/session/session';
import {
  hasSessionUnread,
  isListedWorker,
  isSessionWorking,
  isShownAmong,
  mayAnswer,
} from '@/model/session/sessionList';
import { withoutTrailingSeparators } from '@/model/text/fileName';
import { isLater, toMs } from '@/model/text/time';

/** One row of a project list: a folder on a machine, with a summary of its sessions. */
export interface ProjectGroup {
  /** Empty for a group known only from its sessions. */
  id: string;
  key: string;
  machineId: string;
  machineName: string;
  workDir: string;
  /** The name to show. */
  dirName: string;
  lastActivityAt: string;
  updatedAt: string;
  createdAt: string;
  /** The time by which lists sort the project. */
  sortActivityAt: string;
  /** Empty if the project has no session. */
  latestSessionId: string;
  latestSessionTitle: string;
  latestSessionPreview: string | null;
  /** "codex" if the project has no session. */
  latestAgentType: string;
  latestModelId: string | null;
  defaultAgentType: string | null;
  defaultModelId: string | null;
  sessionCount: number;
  isWorking: boolean;
  hasUnread: boolean;
}

const WINDOWS_PATH = /^(?:[a-z]:[\\/]|\\\\|\/\/)/i;

/** One spelling for each directory: no trailing separator, and forward slashes in Windows paths. */
export function normalizeProjectMatchPath(path: string): string {
  const trimmed = path.trim();
  const unified = WINDOWS_PATH.test(trimmed) ? trimmed.replaceAll('\\', '/') : trimmed;
  return unified === '/' || unified === '~' ? unified : withoutTrailingSeparators(unified);
}

/**
 * The spellings under which sessions of one project may have stored their directory. The app doesn't need them,
 * because it finds a project's sessions by `buildProjectKey`.
 */
export function projectSessionPathCandidates(path: string): string[] {
  const normalized = normalizeProjectMatchPath(path);
  if (normalized === '/' || normalized === '~') return [normalized];
  const isWindows = /^(?:[a-z]:(?:\/|$)|\/\/)/i.test(normalized);
  const bases = isWindows ? [normalized, normalized.replaceAll('/', '\\')] : [normalized];
  return [...new Set(bases.flatMap((base) => [base, `${base}/`, `${base}\\`]))];
}

export function buildProjectKey(machineId: string, workDir: string): string {
  return `${machineId}:${normalizeProjectMatchPath(workDir)}`;
}

export function getProjectDirName(workDir: string): string {
  const trimmed = workDir.trim();
  if (trimmed === '~' || trimmed === '/') return trimmed;
  const path = withoutTrailingSeparators(trimmed);
  return path.split(/[\\/]/).filter(Boolean).at(-1) ?? path;
}

export function getProjectDisplayName(
  project: {
    dirName?: string | null;
    workDir: string;
    machineName?: string | null;
    machineId?: string | null;
  },
  { showMachineName = true }: { showMachineName?: boolean } = {},
): string {
  const name = project.dirName || getProjectDirName(project.workDir) || project.workDir;
  const machine = showMachineName && (project.machineName || project.machineId);
  return machine ? `${machine} · ${name}` : name;
}

/**
 * The sessions that are listed under projects, including a manager's workers. The sessions of a named agent
 * are listed under the agent instead, except for workers that wait for the person.
 */
export function filterProjectSessions<T extends Session>(sessions: readonly T[]): T[] {
  const isShown = isShownAmong(sessions);
  return sessions.filter(
    (session) => isListedWorker(session) || (!session.agentIdentityId && isShown(session)),
  );
}

/** Returns the latest time, or an empty text if no time can be read. */
export function latestTime(times: readonly (string | null | undefined)[]): string {
  let latest = '';
  for (const time of times) if (time && isLater(time, latest)) latest = time;
  return latest;
}

function getSessionActivityAt(session: Session): string {
  return (
    session.lastVisibleEventAt ||
    session.lastMessagePreviewAt ||
    latestTime([
      session.lastActivityAt,
      session.updatedAt,
      session.activity?.updatedAt,
      session.createdAt,
    ])
  );
}

function groupFromProject(project: Project, key: string): ProjectGroup {
  return {
    id: project.id,
    key,
    machineId: project.machineId,
    machineName: project.machineName,
    workDir: project.workDir,
    dirName: project.displayName || getProjectDirName(project.workDir),
    lastActivityAt: project.lastActivityAt,
    updatedAt: project.updatedAt,
    createdAt: project.createdAt,
    sortActivityAt: project.lastActivityAt,
    latestSessionId: '',
    latestSessionTitle: '',
    latestSessionPreview: null,
    latestAgentType: 'codex',
    latestModelId: null,
    defaultAgentType: project.defaultAgentType ?? null,
    defaultModelId: project.defaultModelId ?? null,
    sessionCount: 0,
    isWorking: false,
    hasUnread: false,
  };
}

function latestSessionFields(session: Session) {
  return {
    latestSessionId: session.id,
    latestSessionTitle: session.title,
    latestSessionPreview: session.lastMessagePreview ?? null,
    latestAgentType: session.agentType,
    latestModelId: session.modelId ?? null,
  };
}

function groupFromSession(session: Session, key: string): ProjectGroup {
  return {
    id: '',
    key,
    machineId: session.machineId,
    machineName: session.machineName?.trim() ?? '',
    workDir: session.workDir,
    dirName: getProjectDirName(session.workDir) || session.workDir,
    lastActivityAt: session.lastActivityAt,
    updatedAt: session.updatedAt,
    createdAt: session.createdAt,
    sortActivityAt: getSessionActivityAt(session),
    ...latestSessionFields(session),
    defaultAgentType: null,
    defaultModelId: null,
    sessionCount: 1,
    isWorking: isSessionWorking(session),
    hasUnread: hasSessionUnread(session),
  };
}

/** Changes the group in place, because a project may have thousands of sessions. */
function addSession(group: ProjectGroup, session: Session): void {
  const { lastActivityAt, updatedAt, createdAt } = session;
  const activityAt = getSessionActivityAt(session);
  const isLatest = isLater(activityAt, group.sortActivityAt);
  if (isLatest) group.sortActivityAt = activityAt;
  // The project's own activity time may be later than that of all its sessions. In that case the first
  // session counts as the latest one.
  if ((isLatest && mayAnswer(session)) || group.sessionCount === 0) {
    Object.assign(group, latestSessionFields(session));
  }
  if (isLater(lastActivityAt, group.lastActivityAt)) group.lastActivityAt = lastActivityAt;
  if (isLater(updatedAt, group.updatedAt)) group.updatedAt = updatedAt;
  const isFirst = isLater(group.createdAt, createdAt) && toMs(createdAt) > 0;
  if (!group.createdAt || isFirst) group.createdAt = createdAt;
  group.machineName ||= session.machineName?.trim() ?? '';
  group.sessionCount += 1;
  group.isWorking ||= isSessionWorking(session);
  group.hasUnread ||= hasSessionUnread(session);
}

/**
 * The service may list two projects with the same directory. Returns whether `project` is used instead of
 * `held`. A path in normal form wins, otherwise the smaller id.
 */
function isBetterProject(project: Project, held: ProjectGroup): boolean {
  const isNormal = (workDir: string) => workDir === normalizeProjectMatchPath(workDir);
  const [projectIsNormal, heldIsNormal] = [isNormal(project.workDir), isNormal(held.workDir)];
  return projectIsNormal === heldIsNormal ? project.id <= held.id : projectIsNormal;
}

const colleaguesLast = (one: Session, other: Session) =>
  Number(mayAnswer(other)) - Number(mayAnswer(one));

/**
 * Returns a row for each directory: first those of the `projects`, then those that only sessions have.
 *
 * A new session is suggested with the agent and model of the latest one. So a colleague's session that the person can only
 * read counts as the latest one only if there are no others.
 */
export function groupSessionsIntoProjects(
  sessions: readonly Session[],
  projects: readonly Project[] = [],
): ProjectGroup[] {
  const groups = new Map<string, ProjectGroup>();
  for (const project of projects) {
    const key = buildProjectKey(project.machineId, project.workDir);
    const held = groups.get(key);
    if (held && !isBetterProject(project, held)) continue;
    groups.set(key, groupFromProject(project, key));
  }
  for (const session of filterProjectSessions(sessions).sort(colleaguesLast)) {
    if (session.deletedAt) continue;
    const key = buildProjectKey(session.machineId, session.workDir);
    const held = groups.get(key);
    if (held) addSession(held, session);
    else groups.set(key, groupFromSession(session, key));
  }
  return [...groups.values()];
}

function getSortTime(group: ProjectGroup): number {
  if (group.sessionCount > 0 && group.sortActivityAt) return toMs(group.sortActivityAt);
  return Math.max(toMs(group.sortActivityAt), toMs(group.lastActivityAt), toMs(group.updatedAt));
}

/**
 * On a phone, `localeCompare` is slow, because it calls the system. Therefore names are compared only if
 * everything else is equal.
 */
const compareNames = (a: string, b: string) =>
  a.toLocaleLowerCase().localeCompare(b.toLocaleLowerCase());

export function sortProjects(
  groups: readonly ProjectGroup[],
  { isPinned = () => false }: { isPinned?: (group: ProjectGroup) => boolean } = {},
): ProjectGroup[] {
  return groups
    .map((group) => ({
      group,
      pinned: Number(isPinned(group)),
      time: getSortTime(group),
      createdAt: toMs(group.createdAt),
      machine: group.machineName || group.machineId,
    }))
    .sort(
      (a, b) =>
        b.pinned - a.pinned ||
        b.time - a.time ||
        b.createdAt - a.createdAt ||
        Number(b.group.isWorking) - Number(a.group.isWorking) ||
        Number(b.group.hasUnread) - Number(a.group.hasUnread) ||
        compareNames(a.machine, b.machine) ||
        compareNames(a.group.workDir, b.group.workDir) ||
        a.group.key.localeCompare(b.group.key),
    )
    .map(({ group }) => group);
}

import { singleFlight } from '@/model/async/singleFlight';
import type { Project } from '@/model/project/project';
import { buildProjectKey } from '@/model/project/projectGroups';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import {
  type DirectoryRuntime,
  isHomeDirectoryAlias,
  resolveProjectDirectory,
} from './projectDirectory';
import {
  aliasEntryName,
  getProjectPrefsSnapshot,
  type ProjectPrefs,
  rememberProjectAlias,
  subscribeProjectPrefs,
} from './projectPrefs';
import { sessionsByProject } from './sessionsByProject';

export type AliasRuntime = DirectoryRuntime & Pick<typeof accountRuntime, 'subscribeConnectivity'>;

const keyOf = ({ machineId, workDir }: Project) => buildProjectKey(machineId, workDir);
const signedInId = () => useAuthStore.getState().user?.id ?? '';

/**
 * The twin of a project that is recorded as "~/…" (an alias): the project of the same folder that is recorded with the
 * absolute path. Undefined for other projects, and while no twin is known.
 */
function knownTwin(
  project: Project,
  projects: readonly Project[],
  accountId: string,
  prefs: ProjectPrefs,
): Project | undefined {
  if (!isHomeDirectoryAlias(project.workDir)) return undefined;
  const resolved = prefs[aliasEntryName(accountId, keyOf(project))]?.resolvedProject;
  return projects.find(
    ({ id, machineId, workDir }) =>
      id === resolved?.id &&
      workDir === resolved.workDir &&
      machineId === project.machineId &&
      !isHomeDirectoryAlias(workDir),
  );
}

/** Hides a project that is recorded as "~/…" if the list also has its twin. */
export function projectAliasProjection(
  projects: readonly Project[],
  accountId: string,
  prefs: ProjectPrefs,
): readonly Project[] {
  if (!accountId) return projects;
  return projects.filter((project) => !knownTwin(project, projects, accountId, prefs));
}

/**
 * All records of a project that lists show as one row: the service may have recorded its folder under several names.
 * An alias with sessions of its own is left out, because lists show these sessions in a row of their own.
 */
export function recordsOfProject(projectKey: string): readonly Project[] {
  const { projects } = useProjectsStore.getState();
  const prefs = getProjectPrefsSnapshot();
  const bySession = sessionsByProject(useSessionsStore.getState().sessions);
  return projects.filter((project) => {
    const twin = knownTwin(project, projects, signedInId(), prefs);
    return twin
      ? keyOf(twin) === projectKey && !bySession.has(keyOf(project))
      : keyOf(project) === projectKey;
  });
}

const findTwin = singleFlight(
  async (accountId: string, alias: Project, runtime: DirectoryRuntime) => {
    const path = await resolveProjectDirectory(alias.machineId, alias.workDir, runtime);
    if (signedInId() !== accountId) return;
    const twinKey = buildProjectKey(alias.machineId, path);
    const twin = useProjectsStore.getState().projects.find((other) => keyOf(other) === twinKey);
    if (twin) rememberProjectAlias(accountId, keyOf(alias), twinKey, twin);
  },
  (accountId, alias) => aliasEntryName(accountId, keyOf(alias)),
);

/**
 * Two project records of the same folder. Lists hide the record whose path begins with "~" (the alias), and
 * show the other one.
 */
export interface ProjectAlias {
  aliasId: string;
  machineId: string;
  aliasWorkDir: string;
  projectId: string;
  workDir: string;
}

let askBridge: (() => Promise<readonly ProjectAlias[]>) | undefined;

/** On the desktop, the bridge returns all twins at once (`ask`), so the window asks no machine. */
export function findProjectAliasesBy(ask: NonNullable<typeof askBridge>): void {
  askBridge = ask;
}

const findAllTwins = singleFlight(
  async (accountId: string, ask: NonNullable<typeof askBridge>) => {
    const aliases = await ask();
    if (signedInId() !== accountId) return;
    const { projects } = useProjectsStore.getState();
    for (const { machineId, aliasId, aliasWorkDir, projectId, workDir } of aliases) {
      const find = (projectId: string, path: string) =>
        projects.find(
          (other) =>
            other.id === projectId && other.machineId === machineId && other.workDir === path,
        );
      const alias = find(aliasId, aliasWorkDir);
      const twin = find(projectId, workDir);
      if (alias && twin) rememberProjectAlias(accountId, keyOf(alias), keyOf(twin), twin);
    }
  },
  (accountId) => accountId,
);

/**
 * Looks for the twins of alias projects until the returned function is called. A search that failed or
 * found nothing is repeated at the next change.
 */
export function watchProjectAliases(runtime: AliasRuntime): () => void {
  function findMissingTwins(): void {
    const accountId = signedInId();
    if (!accountId) return;
    const { machines } = useMachinesStore.getState();
    for (const project of useProjectsStore.getState().projects) {
      if (!isHomeDirectoryAlias(project.workDir)) continue;
      if (!machines.some(({ id, online }) => id === project.machineId && online)) continue;
      const entry = getProjectPrefsSnapshot()[aliasEntryName(accountId, keyOf(project))];
      if (entry?.resolvedProject) continue;
      if (askBridge) return void findAllTwins(accountId, askBridge).catch(() => {});
      findTwin(accountId, project, runtime).catch(() => {});
    }
  }
  const ends = [
    useAuthStore.subscribe(findMissingTwins),
    useProjectsStore.subscribe(findMissingTwins),
    useMachinesStore.subscribe(findMissingTwins),
    subscribeProjectPrefs(findMissingTwins),
    runtime.subscribeConnectivity((relay) => relay?.phase === 'connected' && findMissingTwins()),
  ];
  findMissingTwins();
  return () => {
    for (const end of ends) end();
  };
}

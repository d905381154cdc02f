import { singleFlight } from '@/model/async/singleFlight';
import type { Project } from '@/model/project/project';
import { buildProjectKey } from '@/model/project/projectGroups';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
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

export type AliasRuntime = DirectoryRuntime & Pick<typeof accountRuntime, 'subscribeConnectivity'>;

const keyOf = ({ machineId, workDir }: Project) => buildProjectKey(machineId, workDir);
const signedInId = () => useAuthStore.getState().user?.id ?? '';

/**
 * Hides a project that is recorded as "~/…" (an alias) if the list also has its twin, which is recorded
 * with the absolute path.
 */
export function projectAliasProjection(
  projects: readonly Project[],
  accountId: string,
  prefs: ProjectPrefs,
): readonly Project[] {
  if (!accountId) return projects;
  return projects.filter((project) => {
    if (!isHomeDirectoryAlias(project.workDir)) return true;
    const resolved = prefs[aliasEntryName(accountId, keyOf(project))]?.resolvedProject;
    return !projects.some(
      ({ id, machineId, workDir }) =>
        id === resolved?.id &&
        workDir === resolved.workDir &&
        machineId === project.machineId &&
        !isHomeDirectoryAlias(workDir),
    );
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

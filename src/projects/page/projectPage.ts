/*
 * Derives the state of one project page from the stores for sessions, projects, machines and
 * unread counts, and offers the actions on its sessions. Between `start` and `stop`, a change in
 * one of these sources leads to `refresh`, which derives the state anew and keeps the old object
 * if nothing differs. Sessions being deleted are held in a set beside the stores and left out of
 * the derived list, so the stores need no change for it.
 */
import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import {
  buildProjectKey,
  getProjectDirName,
  groupSessionsIntoProjects,
  type ProjectGroup,
} from '@/model/project/projectGroups';
import { readable } from '@/model/screen/screenModel';
import type { Session } from '@/model/session/session';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { joinFacts } from '@/model/text/joinFacts';
import { keptIfSame } from '@/model/value/keptIfSame';
import { createProjectAt, type ProjectCreationCalls } from '@/projects/createProjectAt';
import { createSessionMarks, type MarkingRuntime } from '@/projects/sessionMarks';
import { sessionsByProject } from '@/projects/sessionsByProject';
import {
  getOtherProjectsUnreadCount,
  getSessionUnreadCountSnapshot,
  subscribeSessionUnreadCounts,
} from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { deleteSessionAndDrafts } from '@/sync/outbound/deleteSessionAndDrafts';

export interface ProjectPageState {
  machine: Machine | undefined;
  records: readonly Project[];
  /** Undefined if neither a project record nor a session of the folder is stored here. */
  group: ProjectGroup | undefined;
  sessions: readonly Session[];
  localIndexLoading: boolean;
  otherUnreadCount: number;
  machineLabel: string;
  directoryLabel: string;
}

interface ProjectPageServices extends ProjectCreationCalls {
  runtime: ProjectCreationCalls['runtime'] &
    MarkingRuntime &
    Pick<typeof accountRuntime, 'deleteSession'>;
}

export type ProjectPage = ReturnType<typeof createProjectPage>;

/**
 * A status such as "offline" is added as "（offline）", and an empty one adds nothing.
 */
export const formatProjectHeaderTitle = (machine: string, directory: string, status = ''): string =>
  joinFacts(machine, directory) + (status && `（${status}）`);

/**
 * One shared object, so that a folder without sessions compares as unchanged by identity.
 */
const NO_SESSIONS: readonly Session[] = [];

/** One project from the stores, and the actions on its sessions. */
export function createProjectPage(
  { machineId, workDir }: Pick<Project, 'machineId' | 'workDir'>,
  services: ProjectPageServices,
) {
  const { runtime } = services;
  const key = buildProjectKey(machineId, workDir);
  /** The sessions that are being deleted. The page hides them at once, and shows them again if this fails. */
  const beingDeleted = new Set<string>();
  // `createStore` calls `derive` right away, so `key` and `beingDeleted` have to be declared above
  // this line.
  const store = createStore(() => derive());
  const resolutions = currentOnly();
  let ends: (() => void)[] = [];

  function derive(held?: ProjectPageState): ProjectPageState {
    const { sessions: all, loading } = useSessionsStore.getState();
    const machine = machineById(machineId);
    const listed = sessionsByProject(all).get(key) ?? NO_SESSIONS;
    // Filters only while something is being deleted. A filter makes a new array each time, which
    // would defeat the identity check below.
    const sessions =
      beingDeleted.size > 0 ? listed.filter(({ id }) => !beingDeleted.has(id)) : listed;
    // The filter gives a new array on every run. Equal records get the held array back, so that
    // the group can be reused.
    const records = keptIfSame(
      held?.records,
      useProjectsStore
        .getState()
        .projects.filter((project) => buildProjectKey(project.machineId, project.workDir) === key),
    );
    const isSame = held?.sessions === sessions && held.records === records;
    // Undefined if there are neither sessions nor records, since the grouping then has nothing to
    // return.
    const group = isSame ? held.group : groupSessionsIntoProjects(sessions, records)[0];
    const counts = getSessionUnreadCountSnapshot();
    return {
      machine,
      records,
      group,
      sessions,
      localIndexLoading: loading,
      otherUnreadCount: getOtherProjectsUnreadCount(all, { machineId, workDir }, counts),
      // While the machine is not loaded, its name is missing too. Its id would then appear for a moment.
      machineLabel: machine?.name.trim() || group?.machineName || (machine ? machineId : ''),
      directoryLabel: group?.dirName || getProjectDirName(workDir) || workDir,
    };
  }

  // If the state is equal, the held object is returned, and zustand doesn't notify its listeners.
  const refresh = () => store.setState((held) => keptIfSame(held, derive(held)));

  return {
    ...readable(store),

    start(): void {
      ends = [
        useSessionsStore.subscribe(refresh),
        useProjectsStore.subscribe(refresh),
        useMachinesStore.subscribe(refresh),
        subscribeSessionUnreadCounts(refresh),
      ];
      // Catches up with what changed between the creation of the page and this call. The
      // subscriptions come first, so nothing is missed in between.
      refresh();
    },

    stop(): void {
      // `splice(0)` empties the list as it hands it out, so a second `stop` does nothing.
      for (const end of ends.splice(0)) end();
    },

    /**
     * Creates the project for the absolute path that "~/…" stands for. The returned function stops
     * waiting for the result.
     */
    resolveHome(onResolved: (project: Project) => void, onFailure: (error: unknown) => void) {
      const isCurrent = resolutions.begin();
      // `createProjectAt` receives the same check, so a page left at once creates nothing. It may
      // also resolve without a project, and then nobody is called. Both callbacks check again,
      // because the page can be left during the request.
      createProjectAt(machineId, workDir, services, isCurrent).then(
        (project) => project && isCurrent() && onResolved(project),
        (error) => isCurrent() && onFailure(error),
      );
      return resolutions.cancel;
    },

    ...createSessionMarks(runtime),

    /** Returns whether this was the project's last session. */
    async deleteSession(sessionId: string): Promise<boolean> {
      // Counted before this session is hidden, and without those already being deleted. If two
      // sessions are deleted at the same time, the first call sees 2 and returns false, the second
      // sees 1 and returns true.
      const wasLast = store.getState().sessions.length <= 1;
      // Read before the wait, so the deletion keeps the account it was started under.
      const accountId = useAuthStore.getState().user?.id ?? '';
      beingDeleted.add(sessionId);
      refresh();
      try {
        await deleteSessionAndDrafts(runtime, accountId, sessionId);
      } finally {
        // Runs after success and failure alike, and from then on the stores alone decide whether
        // the session is listed. An error still reaches the caller.
        beingDeleted.delete(sessionId);
        refresh();
      }
      return wasLast;
    },
  };
}

import { createStore } from 'zustand/vanilla';
import {
  type MachinePresentationState,
  type MachineSighting,
  reconnectingEndsAt,
  resolveMachinePresentationState,
  sightMachine,
} from '@/machines/presence/machinePresentation';
import { answerOf, type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { wakeAt } from '@/model/async/wakeAt';
import { sortProjects } from '@/model/project/projectGroups';
import { readable } from '@/model/screen/screenModel';
import { getSessionLiveActivity } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { keptIfSame } from '@/model/value/keptIfSame';
import {
  type AliasRuntime,
  projectAliasProjection,
  watchProjectAliases,
} from '@/projects/projectAliases';
import {
  getProjectPrefsSnapshot,
  isProjectPinned,
  setProjectPinned,
  subscribeProjectPrefs,
} from '@/projects/projectPrefs';
import { nextSessionActivityExpiry } from '@/projects/session-row/sessionDisplay';
import {
  getSessionUnreadCountSnapshot,
  subscribeSessionUnreadCounts,
} from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { machineNameOf, projectTitle } from './projectNames';
import { orderMobileProjects } from './projectOrder';
import { mayRemoveProject, removeProject } from './projectRemoval';
import {
  createProjectSummariser,
  groupRecords,
  type ProjectSummary,
  type RecordsByKey,
} from './projectSummaries';

/** All that a row shows, and no more: it is drawn again whenever one of these changes. */
export interface ProjectRow {
  key: string;
  /** Empty for a project known only from its sessions. */
  id: string;
  machineId: string;
  machineName: string;
  workDir: string;
  dirName: string;
  title: string;
  unreadCount: number;
  isWorking: boolean;
  pinned: boolean;
  removable: boolean;
  machineState: MachinePresentationState;
}

export interface ProjectListState {
  /** Until "answered", no rows mean that nothing is known. */
  answer: ListAnswer;
  hasMachines: boolean;
  keys: readonly string[];
  rows: ReadonlyMap<string, ProjectRow>;
}

export type ProjectListRuntime = AliasRuntime &
  Pick<typeof accountRuntime, 'deleteProject' | 'getConnectivitySnapshot'>;

export type ProjectList = ReturnType<typeof createProjectList>;

/** The projects tab: what the stores hold, as rows. */
export function createProjectList(runtime: ProjectListRuntime) {
  const summarise = createProjectSummariser();
  const sightings = new Map<string, MachineSighting>();
  let records = visibleRecordsByKey();
  let ends: (() => void)[] = [];
  let cancelWaking = () => {};
  const store = createStore(() => derive(undefined, Date.now()).state);

  function machineStateOf(machineId: string, online: boolean | null, now: number) {
    const sighting = sightMachine(sightings.get(machineId), online, now);
    sightings.set(machineId, sighting);
    const relayPhase = runtime.getConnectivitySnapshot()?.phase;
    return resolveMachinePresentationState({ ...sighting, relayPhase, now });
  }

  function toRow({ group, unreadCount, active }: ProjectSummary, now: number): ProjectRow {
    const { key, id, machineId, workDir, dirName } = group;
    const { machines } = useMachinesStore.getState();
    const machine = machines.find((known) => known.id === machineId);
    const machineName = machineNameOf(group, machine) || machineId;
    return {
      key,
      id,
      machineId,
      machineName,
      workDir,
      dirName,
      title: projectTitle({ dirName, workDir, machineName }, machines.length),
      unreadCount,
      isWorking: active.some((session) => getSessionLiveActivity(session, { now })),
      pinned: isProjectPinned(key),
      removable: id !== '' && mayRemoveProject(machine),
      machineState: machineStateOf(machineId, machine?.online ?? null, now),
    };
  }

  function derive(held: ProjectListState | undefined, now: number) {
    const { sessions, loading } = useSessionsStore.getState();
    const { machines } = useMachinesStore.getState();
    const summaries = summarise(sessions, records, getSessionUnreadCountSnapshot());
    const ordered = orderMobileProjects(
      sortProjects(summaries.map(({ group }) => group)),
      machines.map(({ id }) => id),
      ({ key }) => getProjectPrefsSnapshot()[key]?.pinnedAt,
    );
    const rows = summaries.map((summary): [string, ProjectRow] => {
      const { key } = summary.group;
      return [key, keptIfSame(held?.rows.get(key), toRow(summary, now))];
    });
    const state: ProjectListState = {
      answer: loading ? 'awaited' : answerOf(['machines', 'projects', 'sessions']),
      hasMachines: machines.length > 0,
      keys: keptIfSame(
        held?.keys,
        ordered.map(({ key }) => key),
      ),
      rows: new Map(rows),
    };
    return { state, active: summaries.flatMap(({ active }) => active) };
  }

  function refresh(): void {
    const now = Date.now();
    const { state, active } = derive(store.getState(), now);
    const moments = [
      nextSessionActivityExpiry(active, now),
      ...[...sightings.values()].map((sighting) => reconnectingEndsAt(sighting, now)),
    ].filter((moment) => moment !== null);
    cancelWaking();
    cancelWaking = wakeAt(moments.length > 0 ? Math.min(...moments) : null, refresh);
    store.setState(state);
  }

  function refreshRecords(): void {
    records = visibleRecordsByKey(records);
    refresh();
  }

  return {
    ...readable(store),

    start(): void {
      ends = [
        useAuthStore.subscribe(refreshRecords),
        useProjectsStore.subscribe(refreshRecords),
        subscribeProjectPrefs(refreshRecords),
        useSessionsStore.subscribe(refresh),
        useMachinesStore.subscribe(refresh),
        subscribeSessionUnreadCounts(refresh),
        runtime.subscribeConnectivity(refresh),
        listAnswers.subscribe(refresh),
        watchProjectAliases(runtime),
      ];
      refreshRecords();
    },

    stop(): void {
      for (const end of ends.splice(0)) end();
      cancelWaking();
    },

    togglePin: (key: string) => setProjectPinned(key, !isProjectPinned(key)),

    remove: (project: Pick<ProjectRow, 'id' | 'key'>) => removeProject(project, runtime),
  };
}

function visibleRecordsByKey(held?: RecordsByKey): RecordsByKey {
  const visible = projectAliasProjection(
    useProjectsStore.getState().projects,
    useAuthStore.getState().user?.id ?? '',
    getProjectPrefsSnapshot(),
  );
  return groupRecords(visible, held);
}

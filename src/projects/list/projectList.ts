import { createStore } from 'zustand/vanilla';
import { answerOf, type ListAnswer, listAnswers } from '@/model/account/listAnswers';
import { wakeAt } from '@/model/async/wakeAt';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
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
import { subscribeSessionUnreadCounts } from '@/projects/sessionUnreadCounts';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { accountRuntime } from '@/sync/account/accountRuntime';
import { removeProject } from './projectRemoval';
import { createProjectRows, type ProjectRow, type ProjectRows } from './projectRows';
import { groupRecords, type RecordsByKey } from './projectSummaries';

export interface ProjectListState extends ProjectRows {
  /** Unless this is "answered", an empty list doesn't mean that the account has no projects. */
  answer: ListAnswer;
  hasMachines: boolean;
}

export type ProjectListRuntime = AliasRuntime &
  Pick<typeof accountRuntime, 'deleteProject' | 'getConnectivitySnapshot' | 'loadProjectSessions'>;

export type ProjectList = ReturnType<typeof createProjectList>;

export function createProjectList(runtime: ProjectListRuntime) {
  const makeRows = createProjectRows(runtime);
  let records = visibleRecordsByKey();
  let ends: (() => void)[] = [];
  let cancelWaking = () => {};
  const store = createStore(() => derive().state);

  function derive(held?: ProjectListState) {
    const { keys, rows, changesAt } = makeRows(records, held);
    const state: ProjectListState = {
      answer: useSessionsStore.getState().loading
        ? 'awaited'
        : answerOf(['machines', 'projects', 'sessions']),
      hasMachines: useMachinesStore.getState().machines.length > 0,
      keys,
      rows,
    };
    return { state, changesAt };
  }

  function refresh(): void {
    const { state, changesAt } = derive(store.getState());
    cancelWaking();
    cancelWaking = wakeAt(changesAt, refresh);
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

import { createStore } from 'zustand/vanilla';
import { listAnswers, noteListAnswer } from '@/model/account/listAnswers';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import type { Machine } from '@/model/machine/machine';
import { UnreadableAnswer } from '@/model/read/answers';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

export type MachineListFailure = 'forbidden' | 'offline' | 'error';

/** What the machines' screen shows. */
export type MachineListSurfaceState =
  MachineListFailure | 'initial-loading' | 'empty' | 'refreshing' | 'ready';

type Connectivity = 'connected' | 'disconnected';

export function classifyMachineListFailure(
  error: unknown,
  connectivity: Connectivity,
): MachineListFailure {
  const status = apiErrorStatus(error);
  if (status === 401 || status === 403) return 'forbidden';
  return connectivity === 'disconnected' ? 'offline' : 'error';
}

interface MachineListState {
  /** Whether the person waits for a refresh that they have started. */
  refreshing: boolean;
  failure: MachineListFailure | null;
}

export function resolveMachineListSurfaceState(
  list: MachineListState & { machineCount: number; loading: boolean; remoteResolved: boolean },
): MachineListSurfaceState {
  if (list.failure === 'forbidden') return 'forbidden';
  if (list.machineCount > 0) return list.refreshing ? 'refreshing' : (list.failure ?? 'ready');
  return list.failure ?? (list.loading || !list.remoteResolved ? 'initial-loading' : 'empty');
}

interface MachineListCalls {
  request(): Promise<Machine[]>;
  connectivity(): Connectivity;
  /** Whether the answer is still wanted. Otherwise it is ignored. */
  isCurrent(): boolean;
}

/**
 * Loads the list of machines into the store. Returns a failure instead of throwing it. If the account may
 * no longer see the list, the store is emptied. The sync engine is not told, because it would delete the
 * sessions of all machines.
 */
export async function refreshMachineList(
  calls: MachineListCalls,
): Promise<MachineListFailure | null> {
  const connectivity = calls.connectivity();
  let machines: Machine[] = [];
  let failure: MachineListFailure | null = null;
  try {
    machines = await calls.request();
  } catch (error) {
    // Here, an answer without any list means that the account has no machines.
    const isWithoutList = error instanceof UnreadableAnswer && error.isAbsent;
    if (!isWithoutList) failure = classifyMachineListFailure(error, connectivity);
  }
  if (!calls.isCurrent()) return null;
  const { setMachines, forbidMachines } = useMachinesStore.getState();
  if (failure === 'forbidden') forbidMachines();
  if (!failure) {
    setMachines(machines);
    noteListAnswer('machines', 'answered');
  }
  return failure;
}

/** The model of the machines' screen. Of several running refreshes, only the latest counts. */
export function createMachineList(calls: MachineListCalls) {
  const store = createStore<MachineListState>()(() => ({ refreshing: false, failure: null }));
  const refreshes = currentOnly();

  async function load(): Promise<void> {
    const isNewest = refreshes.begin();
    const isCurrent = () => isNewest() && calls.isCurrent();
    const failure = await refreshMachineList({ ...calls, isCurrent });
    if (isCurrent()) store.setState({ failure, refreshing: false });
  }

  return {
    ...readable(store),

    /** Loads the list without a spinner. An earlier failure is shown until the answer arrives. */
    focus(): () => void {
      void load();
      // The sync engine asks for the list as well, and may get it after this screen's request has failed.
      const unsubscribe = listAnswers.subscribe(({ machines }, before) => {
        if (machines !== before.machines && machines === 'answered') {
          store.setState({ failure: null });
        }
      });
      return () => {
        unsubscribe();
        refreshes.cancel();
        store.setState({ refreshing: false });
      };
    },

    refresh(): Promise<void> {
      store.setState({ refreshing: true, failure: null });
      return load();
    },
  };
}

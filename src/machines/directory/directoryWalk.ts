import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { currentOnly } from '@/model/async/currentOnly';
import type { FsDirectoryListing, FsEntry } from '@/model/machine/fsListing';
import { readable } from '@/model/screen/screenModel';
import { isAbsolutePath } from '@/projects/projectDirectory';
import type { MachineObservation } from '@/sync/account/observeMachine';
import { filterDirBrowserEntries } from './directoryEntries';
import { canGoUp, getParentDirectoryPath } from './directoryPaths';

interface DirectoryWalkState {
  /** The requested path, until the machine has answered with the absolute one. */
  path: string;
  folders: FsEntry[];
  loading: boolean;
  error: string;
}

export interface WalkedMachine {
  observe(): MachineObservation;
  list(path: string): Promise<FsDirectoryListing>;
}

/** A folder whose name ends in a blank can't become a project: projects are stored without the blank. */
export const endsInBlank = (path: string): boolean => path !== path.trimEnd();

export const canSelectDirectory = ({ path, loading, error }: DirectoryWalkState): boolean =>
  !loading && !error && isAbsolutePath(path) && !endsInBlank(path);

/**
 * The model of a folder browser. As long as the browser is open, it receives the machine's events and
 * state (`observeMachine`). With `interrupts`, another folder can be opened while one is still loading.
 */
export function createDirectoryWalk(
  machine: WalkedMachine,
  initialPath?: string,
  { interrupts = false } = {},
) {
  const store = createStore<DirectoryWalkState>()(() => ({
    path: initialPath?.trim() || '~',
    folders: [],
    loading: true,
    error: '',
  }));
  const requests = currentOnly();
  let observation: MachineObservation | undefined;
  const fail = (error: string) => store.setState({ loading: false, error });

  async function list(path: string): Promise<void> {
    const isCurrent = requests.begin();
    store.setState({ path, folders: [], loading: true, error: '' });
    try {
      const listing = await machine.list(path);
      if (!isCurrent()) return;
      const folders = filterDirBrowserEntries(listing.entries);
      store.setState({ path: listing.path, folders, loading: false });
    } catch (error) {
      if (isCurrent()) fail(describeFailure(error, i18n.t('load_dir_failed')));
    }
  }

  async function open(path: string): Promise<void> {
    if (interrupts || !store.getState().loading) await list(path);
  }

  return {
    ...readable(store),

    async start(): Promise<void> {
      const isCurrent = requests.begin();
      observation = machine.observe();
      const error = await observation.isObserved.then(
        (started) => (started ? '' : i18n.t('failure_signed_out')),
        (failure) => describeFailure(failure, i18n.t('machine_offline_error')),
      );
      if (!isCurrent()) return;
      if (error) fail(error);
      else await list(store.getState().path);
    },

    stop(): void {
      requests.cancel();
      observation?.release();
    },

    open,
    retry: () => open(store.getState().path),

    async goUp(): Promise<void> {
      const { path } = store.getState();
      if (canGoUp(path)) await open(getParentDirectoryPath(path));
    },
  };
}

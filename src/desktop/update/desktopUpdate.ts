import { createStore } from 'zustand/vanilla';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import {
  type DesktopBridgeResult,
  type DesktopControlBridge,
  type DesktopUpdateState,
  getDesktopControlBridge,
} from '@/platform/desktopHost/bridge';
import { unwrapDesktopResult } from '@/platform/desktopHost/call';

type Operation = 'check' | 'download' | 'install-now' | 'install-on-quit';

export interface DesktopUpdate {
  /** Null before the host's first answer. */
  state: DesktopUpdateState | null;
  appVersion: string | null;
  operation: Operation | null;
  /** The step that the button "retry" starts. After a failed installation, this is the step before it. */
  retryOperation: 'check' | 'download';
}

/** The progress of a download in whole per cent; 0 while it is unknown. */
export const updatePercent = ({ percent }: DesktopUpdateState): number =>
  typeof percent === 'number' && Number.isFinite(percent)
    ? Math.round(Math.min(100, Math.max(0, percent)))
    : 0;

type Answer<Value> = Promise<DesktopBridgeResult<Value>>;

const unwrap = async <Value>(answer: Answer<Value>) => unwrapDesktopResult(await answer) as Value;

/** The model of an update of the app. The host does the steps of the update, and only one at a time. */
export function createDesktopUpdate(
  bridge: DesktopControlBridge | null = getDesktopControlBridge(),
) {
  const updates = bridge?.updates;
  const store = createStore<DesktopUpdate>(() => ({
    state: null,
    appVersion: null,
    operation: null,
    retryOperation: 'check',
  }));
  const show = (state: DesktopUpdateState) =>
    store.setState({ state, appVersion: state.currentVersion });
  const showFailure = (error: unknown) =>
    store.setState({
      state: { status: 'error', currentVersion: 'unknown', message: errorMessage(error) },
    });
  let unsubscribe: (() => void) | undefined;

  /** Returns null if the host does not update the app, or if another step is running. */
  async function run(
    operation: Operation,
    work: (facet: NonNullable<typeof updates>) => Promise<DesktopUpdateState | null>,
  ): Promise<DesktopUpdateState | null> {
    if (!updates || store.getState().operation) return null;
    store.setState({ operation });
    if (operation === 'check' || operation === 'download') {
      store.setState({ retryOperation: operation });
    }
    try {
      return await work(updates);
    } catch (error) {
      showFailure(error);
      throw error;
    } finally {
      store.setState({ operation: null });
    }
  }

  async function shown(answer: Answer<DesktopUpdateState>): Promise<DesktopUpdateState> {
    const state = await unwrap(answer);
    show(state);
    return state;
  }

  return {
    ...readable(store),
    available: updates !== undefined,
    bridge,

    start() {
      if (!updates) return;
      let hasNewerState = false;
      const end = updates.subscribe(({ value }) => {
        hasNewerState = true;
        show(value);
      });
      let isStopped = false;
      unsubscribe = () => {
        isStopped = true;
        end();
      };
      // The host may report a newer state before the first answer arrives. The first answer is then ignored.
      const isWanted = () => !isStopped && !hasNewerState;
      unwrap(updates.getState()).then(
        (state) => isWanted() && show(state),
        (error) => isWanted() && showFailure(error),
      );
    },
    stop: () => unsubscribe?.(),

    check: () => run('check', (facet) => shown(facet.check())),
    download: () => run('download', (facet) => shown(facet.download())),
    restart: () =>
      run('install-now', async (facet) => {
        await unwrap(facet.installNow());
        return store.getState().state;
      }),
    installOnExit: () =>
      run('install-on-quit', async (facet) => {
        await unwrap(facet.installOnQuit());
        const state = await unwrap(facet.getState());
        store.setState({ state });
        return state;
      }),
  };
}

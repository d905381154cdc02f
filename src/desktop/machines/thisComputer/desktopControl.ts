import { createStore } from 'zustand/vanilla';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import {
  type DesktopControlState,
  type DesktopControlStatus,
  getDesktopControlAvailability,
} from '@/platform/desktopHost/bridge';

const LOGGED_SETUP_EVENTS = 80;

export interface DesktopControl {
  available: boolean;
  /** Whether the host's first answer is still missing. */
  loading: boolean;
  status: DesktopControlStatus | null;
  appVersion: string | null;
  /** "missing": the daemon is not installed on this computer. */
  connectorSource: { kind: string } | null;
  setupRunning: boolean;
  /** The newest events of the daemon's installation. The oldest of them comes first. */
  setupLog: unknown[];
  setupState: unknown;
  error: string | null;
}

/** The state of the client on this computer, as the host reports it: installed, paired, running. */
export function createDesktopControl({ available, bridge } = getDesktopControlAvailability()) {
  const store = createStore<DesktopControl>()(() => ({
    available,
    loading: available,
    status: null,
    appVersion: null,
    connectorSource: null,
    setupRunning: false,
    setupLog: [],
    setupState: null,
    error: null,
  }));
  const { getState, setState } = store;
  let hasAnswered = false;
  let unsubscribes: (() => void)[] = [];

  function show(state: DesktopControlState): void {
    hasAnswered = true;
    setState({
      loading: false,
      status: state.status ?? null,
      ...(state.appVersion && { appVersion: state.appVersion }),
      connectorSource: state.connectorSource ?? null,
      setupRunning: !!state.setupRunning,
      setupLog: state.setupLog ?? [],
      setupState: state.setupState ?? null,
      error: null,
    });
  }

  /** Never fails: an error is shown in the state. */
  async function refresh(): Promise<void> {
    if (!bridge) return;
    if (!hasAnswered) setState({ loading: true });
    try {
      show(await bridge.getState());
    } catch (error) {
      setState({ loading: false, error: errorMessage(error) });
    }
  }

  return {
    ...readable(store),
    bridge,
    refresh,

    start() {
      void refresh();
      if (!bridge) return;
      if (!bridge.onStateChange) return setState({ error: '当前桌面版本不支持本机状态订阅' });
      unsubscribes = [bridge.onStateChange(show)];
      if (!bridge.onSetupEvent) return;
      const note = (event: { type: string }) =>
        setState({
          setupRunning: event.type !== 'completed',
          setupLog: [...getState().setupLog, event].slice(-LOGGED_SETUP_EVENTS),
        });
      unsubscribes.push(bridge.onSetupEvent(note));
    },

    stop() {
      for (const end of unsubscribes.splice(0)) end();
    },
  };
}

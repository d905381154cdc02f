import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import { readable } from '@/model/screen/screenModel';
import type { DesktopControlBridge } from '@/platform/desktopHost/bridge';
import { runDesktopLocalServiceAction } from './localService';

interface Calls {
  /** Null if there is no bridge, or if the page shows another machine. */
  bridge(): DesktopControlBridge | null;
  /** Reads and shows this computer's state again. */
  refresh(): Promise<void>;
  /** The text for a failure without a message. */
  failedText(): string;
  isCurrent(): boolean;
}

/** Starts and stops this computer's service and opens its log. One action runs at a time. */
export function createLocalServiceActions(calls: Calls) {
  const store = createStore(() => ({ busy: false, failure: '' }));
  let isShown = false;

  async function run(action: (bridge: DesktopControlBridge) => Promise<unknown>): Promise<void> {
    if (store.getState().busy) return;
    store.setState({ busy: true, failure: '' });
    let failure = '';
    try {
      const bridge = calls.isCurrent() ? calls.bridge() : null;
      if (!bridge) throw new Error(calls.failedText());
      await action(bridge);
    } catch (error) {
      failure = describeFailure(error, calls.failedText());
    }
    if (isShown && calls.isCurrent()) {
      store.setState({ failure });
      await calls.refresh();
    }
    store.setState({ busy: false });
  }

  return {
    ...readable(store),

    start() {
      isShown = true;
    },

    stop() {
      isShown = false;
    },

    toggle: (action: 'start' | 'stop') =>
      run((bridge) => runDesktopLocalServiceAction(bridge, action, calls.failedText())),

    exportLog: () =>
      run(async (bridge) => {
        if (!bridge.openLog) throw new Error(calls.failedText());
        await bridge.openLog();
      }),
  };
}

import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import { readable } from '@/model/screen/screenModel';
import type { DesktopControlBridge } from '@/platform/desktopHost/bridge';
import { runDesktopLocalServiceAction } from './localService';

interface Calls {
  /** Null where there is none, or it speaks of another machine. */
  bridge(): DesktopControlBridge | null;
  /** Shows this computer's state as it then is. */
  refresh(): Promise<void>;
  /** For a failure that says nothing itself. */
  failedText(): string;
  isCurrent(): boolean;
}

/** Starting, stopping and exporting the log of this computer's service, one thing at a time. */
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

/*
 * Keeps the state of a request that makes a machine detect its agents again. Opening a link marks
 * a return as pending, and the next time the app becomes active that mark is used up and a check
 * starts. The listener exists only after `start`, whereas `check` can be called directly at any
 * time.
 */
import { createStore } from 'zustand/vanilla';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import { readable } from '@/model/screen/screenModel';

interface PreparationCheckState {
  checking: boolean;
  checkFailed: boolean;
  /** The number of successful checks. */
  refreshRevision: number;
}

interface PreparationCheckCalls {
  machine(): Pick<Machine, 'online' | 'role'>;
  /** Lets the machine detect its agents again, and updates the machine's record. */
  onRefresh(): Promise<void>;
  openUrl(url: string): Promise<void>;
  subscribeAppActivity(listener: (activity: string) => void): () => void;
}

/** Lets a machine detect its agents again, on request and once after each visit to a vendor's page. */
export function createPreparationCheck(calls: PreparationCheckCalls) {
  const store = createStore<PreparationCheckState>()(() => ({
    checking: false,
    checkFailed: false,
    refreshRevision: 0,
  }));
  const { getState, setState } = store;
  let isReturnPending = false;
  let stopListening: (() => void) | undefined;

  async function check(): Promise<void> {
    const machine = calls.machine();
    // Returns silently, leaving the state untouched, if a check is running, the machine is offline
    // or the user is not its owner.
    if (getState().checking || !machine.online || !isMachineOwner(machine)) return;
    setState({ checking: true, checkFailed: false });
    try {
      await calls.onRefresh();
      // A failure leaves the revision as it was, so results tied to it stay valid.
      setState({ checking: false, refreshRevision: getState().refreshRevision + 1 });
    } catch {
      setState({ checking: false, checkFailed: true });
    }
  }

  return {
    ...readable(store),
    check,

    start() {
      stopListening = calls.subscribeAppActivity((activity) => {
        if (activity !== 'active' || !isReturnPending) return;
        // Cleared before the check starts, so one visit leads to one check at most.
        isReturnPending = false;
        void check();
      });
    },

    stop: () => stopListening?.(),

    async openLink(url: string): Promise<void> {
      // Set before the page opens, because the app may become active again before `openUrl`
      // settles.
      isReturnPending = true;
      await calls.openUrl(url).catch(() => {
        isReturnPending = false;
        // Shares the flag of a failed check; the next check that really starts clears it.
        setState({ checkFailed: true });
      });
    },
  };
}

import { createStore } from 'zustand/vanilla';
import {
  type AskMachineItself,
  type MachineRequestFailure,
  pauseRemoteAccess,
  setUpgradePolicy,
  upgradePolicy,
} from '@/machines/detail/machineRequests';
import { canPauseMachineRemoteAccess } from '@/machines/detail/remoteAccessPause';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

export interface MachineDetailState {
  refreshing: boolean;
  savingPolicy: boolean;
  policyFailure: MachineRequestFailure | null;
  pause: 'idle' | 'confirming' | 'pausing';
  pauseFailure: MachineRequestFailure | null;
}

export interface MachineDetailCalls {
  ask: AskMachineItself;
  reloadMachines(): Promise<unknown>;
  isCurrent(): boolean;
}

export type MachineDetailModel = ReturnType<typeof createMachineDetail>;

/** What an owner asks of the machine itself. What it has done is stored, also once the screen is gone. */
export function createMachineDetail(id: string, calls: MachineDetailCalls) {
  const store = createStore<MachineDetailState>()(() => ({
    refreshing: false,
    savingPolicy: false,
    policyFailure: null,
    pause: 'idle',
    pauseFailure: null,
  }));
  const { updateMachineStatus } = useMachinesStore.getState();
  const held = () =>
    calls.isCurrent()
      ? useMachinesStore.getState().machines.find((machine) => machine.id === id)
      : undefined;
  const reload = () => calls.reloadMachines().catch(() => {});
  const cancelPause = () => store.setState({ pause: 'idle', pauseFailure: null });
  let stopListening: (() => void) | undefined;

  /** The service may tell of a pause whose answer was lost; the question must not outlast it. */
  function dropSettledQuestion(): void {
    if (store.getState().pause === 'confirming' && held()?.remoteAccessDisabledAt) cancelPause();
  }

  async function pauseMachine(): Promise<MachineRequestFailure | null> {
    const answer = await pauseRemoteAccess(calls.ask, id);
    if ('key' in answer) return answer;
    if (held()) {
      const { pausedAt: remoteAccessDisabledAt } = answer;
      updateMachineStatus(id, false, { remoteAccessDisabledAt });
      void reload();
    }
    return null;
  }

  return {
    ...readable(store),

    start() {
      stopListening = useMachinesStore.subscribe(dropSettledQuestion);
    },

    stop: () => stopListening?.(),

    async refresh(): Promise<void> {
      store.setState({ refreshing: true });
      await reload();
      store.setState({ refreshing: false });
    },

    async setAutoUpgrade(on: boolean): Promise<void> {
      if (!held()?.online || !isMachineOwner(held()) || store.getState().savingPolicy) return;
      store.setState({ savingPolicy: true, policyFailure: null });
      const policyFailure = await setUpgradePolicy(calls.ask, id, on);
      const machine = held();
      if (machine && !policyFailure) {
        updateMachineStatus(id, machine.online, { autoUpgrade: upgradePolicy(on) });
      }
      store.setState({ savingPolicy: false, policyFailure });
    },

    askToPause: () => store.setState({ pause: 'confirming' }),

    cancelPause,

    async confirmPause(): Promise<void> {
      const machine = held();
      if (!machine || !canPauseMachineRemoteAccess(machine)) return;
      if (store.getState().pause === 'pausing') return;
      store.setState({ pause: 'pausing', pauseFailure: null });
      const pauseFailure = await pauseMachine();
      store.setState({ pause: pauseFailure ? 'confirming' : 'idle', pauseFailure });
      dropSettledQuestion();
    },
  };
}

import { createStore } from 'zustand/vanilla';
import {
  canPauseMachineRemoteAccess,
  canSetAutoUpgrade,
  type MachineCommandFailure,
  type MachineCommands,
} from '@/machines/commands/machineCommands';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

interface MachineDetailState {
  refreshing: boolean;
  savingPolicy: boolean;
  policyFailure: MachineCommandFailure | null;
  pause: 'idle' | 'confirming' | 'pausing';
  pauseFailure: MachineCommandFailure | null;
}

export type MachineDetailModel = ReturnType<typeof createMachineDetail>;

/** The actions of a machine's page on the phone. A command goes on after the page has closed. */
export function createMachineDetail(
  commands: Pick<MachineCommands, 'machine' | 'setAutoUpgrade' | 'pause'>,
  reloadMachines: () => Promise<unknown>,
) {
  const store = createStore<MachineDetailState>()(() => ({
    refreshing: false,
    savingPolicy: false,
    policyFailure: null,
    pause: 'idle',
    pauseFailure: null,
  }));
  const reload = () => reloadMachines().catch(() => {});
  const cancelPause = () => store.setState({ pause: 'idle', pauseFailure: null });
  let stopListening: (() => void) | undefined;

  /** Closes the question about pausing if the machine has paused although the request seemed to fail. */
  function closeSettledQuestion(): void {
    const isPaused = !!commands.machine()?.remoteAccessDisabledAt;
    if (store.getState().pause === 'confirming' && isPaused) cancelPause();
  }

  return {
    ...readable(store),

    start() {
      stopListening = useMachinesStore.subscribe(closeSettledQuestion);
    },

    stop: () => stopListening?.(),

    async refresh(): Promise<void> {
      store.setState({ refreshing: true });
      await reload();
      store.setState({ refreshing: false });
    },

    async setAutoUpgrade(on: boolean): Promise<void> {
      if (!canSetAutoUpgrade(commands.machine()) || store.getState().savingPolicy) return;
      store.setState({ savingPolicy: true, policyFailure: null });
      const policyFailure = await commands.setAutoUpgrade(on);
      store.setState({ savingPolicy: false, policyFailure });
    },

    askToPause: () => store.setState({ pause: 'confirming' }),

    cancelPause,

    async confirmPause(): Promise<void> {
      const machine = commands.machine();
      if (!machine || !canPauseMachineRemoteAccess(machine)) return;
      if (store.getState().pause === 'pausing') return;
      store.setState({ pause: 'pausing', pauseFailure: null });
      const pauseFailure = await commands.pause();
      if (!pauseFailure) void reload();
      store.setState({ pause: pauseFailure ? 'confirming' : 'idle', pauseFailure });
      closeSettledQuestion();
    },
  };
}

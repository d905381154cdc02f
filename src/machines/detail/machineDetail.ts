import { createStore } from 'zustand/vanilla';
import {
  canPauseMachineRemoteAccess,
  isRemoteAccessPauseUnsupported,
  parseRemoteAccessPauseAcknowledgement,
} from '@/machines/detail/remoteAccessPause';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { readable } from '@/model/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

/** The failure's own `text`, where it has one, says it better than the key. */
interface Failure {
  key: 'machine_auto_upgrade_failed' | 'machine_pause_failed' | 'machine_pause_upgrade_required';
  text?: string;
}

export interface MachineDetailState {
  refreshing: boolean;
  savingPolicy: boolean;
  policyFailure: Failure | null;
  pause: 'idle' | 'confirming' | 'pausing';
  pauseFailure: Failure | null;
}

export interface MachineDetailCalls {
  /** Gives the payload of the machine's answer; fails on a refusal. */
  ask(
    machineId: string,
    method: 'upgrade.set-policy' | 'machine.remote-access.pause',
    params: Record<string, unknown>,
    timeouts: { connectTimeoutMs: number; responseTimeoutMs: number },
  ): Promise<Record<string, unknown>>;
  reloadMachines(): Promise<unknown>;
  isCurrent(): boolean;
}

const POLICY_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 30_000 };
const PAUSE_TIMEOUTS = { connectTimeoutMs: 15_000, responseTimeoutMs: 45_000 };

const textOf = (error: unknown) => (error instanceof Error ? error.message : undefined);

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

  async function pauseMachine(): Promise<Failure | null> {
    try {
      const payload = await calls.ask(id, 'machine.remote-access.pause', {}, PAUSE_TIMEOUTS);
      const remoteAccessDisabledAt = parseRemoteAccessPauseAcknowledgement(payload);
      if (!remoteAccessDisabledAt) return { key: 'machine_pause_failed' };
      if (held()) {
        updateMachineStatus(id, false, null, null, null, { remoteAccessDisabledAt });
        void reload();
      }
      return null;
    } catch (error) {
      return isRemoteAccessPauseUnsupported(error)
        ? { key: 'machine_pause_upgrade_required' }
        : { key: 'machine_pause_failed', text: textOf(error) };
    }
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
      const policy = on ? 'patch' : 'none';
      store.setState({ savingPolicy: true, policyFailure: null });
      try {
        await calls.ask(id, 'upgrade.set-policy', { policy }, POLICY_TIMEOUTS);
        const machine = held();
        if (machine) updateMachineStatus(id, machine.online, null, null, policy);
        store.setState({ savingPolicy: false });
      } catch (error) {
        const policyFailure = { key: 'machine_auto_upgrade_failed', text: textOf(error) } as const;
        store.setState({ savingPolicy: false, policyFailure });
      }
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

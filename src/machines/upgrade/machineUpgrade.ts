import { createStore } from 'zustand/vanilla';
import {
  advanceUpgrade,
  UNOPENED,
  type UpgradeEffect,
  type UpgradeEvent,
  upgradeProgressIndex,
} from '@/machines/upgrade/upgradeSteps';
import { currentOnly } from '@/model/async/currentOnly';
import { errorMessage } from '@/model/failure/errorMessage';
import { readable } from '@/model/screen/screenModel';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';

/** The last report may be lost, so an upgrade without progress for this long counts as failed. */
const PATIENCE_MS = 600_000;
/** After so long without a report, the machine's version is checked. The index is newer by then. */
const SILENCE_MS = 60_000;

export interface UpgradeCalls {
  /** Looks the version up anew each time. */
  newestVersion(): Promise<string>;
  /** Sends the machine's reports to the store until the returned function is called. */
  observe(onFailed: () => void): () => void;
  /** Returns the payload of the machine's answer, and throws if the machine refuses. */
  start(request: { version: string; confirmedMajor: boolean }): Promise<Record<string, unknown>>;
  /** Given where nothing else stores the machine's new version. */
  recordVersion?(version: string): void;
  isCurrent(): boolean;
}

export type MachineUpgradeModel = ReturnType<typeof createMachineUpgrade>;

/** Runs `advanceUpgrade` while the dialog is open. Closing the dialog doesn't stop the upgrade. */
export function createMachineUpgrade(machineId: string, calls: UpgradeCalls) {
  const store = createStore(() => UNOPENED);
  const requests = currentOnly();
  let patience: ReturnType<typeof setTimeout> | undefined;
  let silenceTimer: ReturnType<typeof setInterval> | undefined;
  let endings: (() => void)[] = [];
  /** Null after the observation has failed. */
  let endObservation: (() => void) | null = null;

  const machine = () => machineById(machineId);
  const version = () => machine()?.cliVersion ?? '';

  function dispatch(event: UpgradeEvent): void {
    if (endings.length === 0 || !calls.isCurrent()) return;
    const before = store.getState();
    const [after, effect] = advanceUpgrade(before, event);
    if (after === before) return;
    store.setState(after);

    // Repeated reports of "restarting" are no progress.
    const isStillRestarting = [before, after].every(({ reported }) => reported === 'restarting');
    if (!isStillRestarting) clearTimeout(patience);
    clearInterval(silenceTimer);
    if (after.step.kind === 'upgrading') {
      if (!isStillRestarting) patience = setTimeout(dispatch, PATIENCE_MS, { type: 'timedOut' });
      silenceTimer = setInterval(lookAtVersion, SILENCE_MS, after.step.latest);
    }
    if (effect) void carryOut(effect);
  }

  async function carryOut(effect: UpgradeEffect): Promise<void> {
    if (effect.type === 'recordVersion') {
      return calls.recordVersion?.(effect.version);
    }
    const isNewest = requests.begin();
    const { kind } = store.getState().step;
    const event = await call(effect).catch(
      (error): UpgradeEvent => ({ type: 'callFailed', text: errorMessage(error) }),
    );
    // A report may have changed the step during the call.
    if (isNewest() && store.getState().step.kind === kind) dispatch(event);
  }

  async function call(effect: UpgradeEffect): Promise<UpgradeEvent> {
    if (effect.type === 'start') {
      const { type: _, ...request } = effect;
      return { type: 'answered', payload: await calls.start(request) };
    }
    return { type: 'lookedUp', latest: await calls.newestVersion(), version: version() };
  }

  function observe(): void {
    const end = calls.observe(() => {
      if (endObservation !== end) return;
      endObservation = null;
      dispatch({ type: 'unobserved' });
    });
    endObservation = end;
  }

  async function lookAtVersion(target: string): Promise<void> {
    const latest = target || (await calls.newestVersion().catch(() => ''));
    if (latest && machine()?.online) dispatch({ type: 'fellSilent', latest, version: version() });
  }

  return {
    ...readable(store),

    start() {
      const stopListening = useMachinesStore.subscribe(({ upgradeStates }, before) => {
        const record = upgradeStates[machineId];
        if (record && record !== before.upgradeStates[machineId]) {
          dispatch({ type: 'reported', record });
        }
      });
      endings = [stopListening, () => endObservation?.()];
      store.setState(UNOPENED);
      observe();
      const record = useMachinesStore.getState().upgradeStates[machineId];
      dispatch({ type: 'opened', version: version(), record });
      // While the dialog was closed, the machine may have restarted unseen. Its version shows whether
      // it has.
      const { step, reported } = store.getState();
      const isBeforeRestart = upgradeProgressIndex(reported) < upgradeProgressIndex('starting');
      if (step.kind === 'upgrading' && isBeforeRestart) void lookAtVersion(step.latest);
    },

    stop() {
      for (const end of endings.splice(0)) end();
      requests.cancel();
      clearTimeout(patience);
      clearInterval(silenceTimer);
    },

    checkUpdate() {
      if (!endObservation) observe();
      dispatch({ type: 'retried' });
    },

    /** The primary button confirms a major version, or starts the upgrade. */
    handleUpgrade: () =>
      dispatch({ type: 'pressed', online: !!machine()?.online, version: version() }),
  };
}

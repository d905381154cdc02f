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
import { heldMachine, useMachinesStore } from '@/model/stores/machinesStore';

/** A report may be lost, so an upgrade that gets no further for this long is taken for failed. */
const PATIENCE_MS = 600_000;
/** Longer than the index takes to look at the machines again. */
const SILENCE_MS = 60_000;

export interface UpgradeCalls {
  /** Asks anew each time. */
  newestVersion(): Promise<string>;
  /** Has the machine's reports sent to the store, until the returned function is called. */
  observe(onFailed: () => void): () => void;
  /** Gives the payload of the machine's answer; fails on a refusal. */
  start(request: { version: string; confirmedMajor: boolean }): Promise<Record<string, unknown>>;
  /** Where nobody else tells which version the machine turned out to have. */
  recordVersion?(version: string): void;
  isCurrent(): boolean;
}

export type MachineUpgradeModel = ReturnType<typeof createMachineUpgrade>;

/** Carries out `advanceUpgrade` while the dialog is open. Closing it tells the machine nothing. */
export function createMachineUpgrade(machineId: string, calls: UpgradeCalls) {
  const store = createStore(() => UNOPENED);
  const requests = currentOnly();
  let patience: ReturnType<typeof setTimeout> | undefined;
  let silenceTimer: ReturnType<typeof setInterval> | undefined;
  let endings: (() => void)[] = [];
  /** Null once it has failed. */
  let endObservation: (() => void) | null = null;

  const machine = () => heldMachine(machineId);
  const version = () => machine()?.cliVersion ?? '';

  function dispatch(event: UpgradeEvent): void {
    if (endings.length === 0 || !calls.isCurrent()) return;
    const before = store.getState();
    const [after, effect] = advanceUpgrade(before, event);
    if (after === before) return;
    store.setState(after);

    // A daemon that only says again that it restarts has got no further.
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
    // A report may have overtaken the call.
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
      // Behind a closed dialog nobody follows a machine through its restart.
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

    /** The primary button: it confirms a major version, or starts the upgrade. */
    handleUpgrade: () =>
      dispatch({ type: 'pressed', online: !!machine()?.online, version: version() }),
  };
}

import { createStore } from 'zustand/vanilla';
import { describeFailure } from '@/i18n/describeFailure';
import {
  advanceUpgrade,
  INITIAL,
  type UpgradeEffect,
  type UpgradeEvent,
  upgradeProgressIndex,
} from '@/machines/upgrade/upgradeSteps';
import { currentOnly } from '@/model/async/currentOnly';
import { delay } from '@/model/async/delay';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import type { Proof } from '@/service/change';
import { createSilenceWatch } from './silenceWatch';

/**
 * If no report arrives for this long, the machine's stored version is checked. The stored version is up to
 * date by then, because the app asks for changes more often than this.
 */
const VERSION_CHECK_MS = 60_000;

/** After the start of an upgrade, the machine's first report arrives within this time. */
const FIRST_REPORT_MS = 2000;

export interface UpgradeCalls {
  /** Looks up the newest version. No earlier result is reused. */
  newestVersion(): Promise<string>;
  /** Receives the machine's reports and stores them, until the returned function is called. */
  observe(onFailed: () => void): () => void;
  /** Sends "upgrade.start" with `tellMachine`. */
  start(
    request: { version: string; confirmedMajor: boolean },
    proof: Proof<Record<string, unknown>>,
  ): Promise<Record<string, unknown>>;
  /** Stores the machine's new version. Missing if another part of the app does so. */
  recordVersion?(version: string): void;
  isCurrent(): boolean;
}

export type MachineUpgradeModel = ReturnType<typeof createMachineUpgrade>;

/**
 * The model of the upgrade dialog. It sends events to `advanceUpgrade` and carries out the returned effects.
 * Closing the dialog doesn't stop the upgrade.
 */
export function createMachineUpgrade(machineId: string, calls: UpgradeCalls) {
  const store = createStore(() => INITIAL);
  const requests = currentOnly();
  const silence = createSilenceWatch(() => dispatch({ type: 'timedOut' }));
  let versionTimer: ReturnType<typeof setInterval> | undefined;
  let stopListeners: (() => void)[] = [];
  /** Stops receiving the machine's reports. Null after receiving them has failed. */
  let endObservation: (() => void) | null = null;

  const machine = () => machineById(machineId);
  const version = () => machine()?.cliVersion ?? '';
  const lastReport = () => useMachinesStore.getState().upgradeStates[machineId];

  function dispatch(event: UpgradeEvent): void {
    // Without listeners, the dialog is closed, and events no longer count.
    if (stopListeners.length === 0 || !calls.isCurrent()) return;
    const before = store.getState();
    const [after, effect] = advanceUpgrade(before, event);
    if (after === before) return;
    store.setState(after);

    // A repeated report of "restarting" doesn't count as progress.
    const isStillRestarting = [before, after].every(({ reported }) => reported === 'restarting');
    if (!isStillRestarting && event.type !== 'versionChecked')
      silence.noteProgress(event.type === 'opened' ? event.record?.receivedAt : undefined);
    clearInterval(versionTimer);
    if (after.step.kind === 'upgrading')
      versionTimer = setInterval(checkVersion, VERSION_CHECK_MS, after.step.latest);
    if (effect) void carryOut(effect);
  }

  async function carryOut(effect: UpgradeEffect): Promise<void> {
    if (effect.type === 'recordVersion') {
      return calls.recordVersion?.(effect.version);
    }
    const isNewest = requests.begin();
    const { kind } = store.getState().step;
    const event = await call(effect).catch(
      (error): UpgradeEvent => ({
        type: 'callFailed',
        key: failureKey(error, 'machine_upgrade_request_failed'),
        text: describeFailure(error),
      }),
    );
    // A report may have changed the step during the call.
    if (isNewest() && store.getState().step.kind === kind) dispatch(event);
  }

  async function call(effect: UpgradeEffect): Promise<UpgradeEvent> {
    if (effect.type === 'start') {
      const { type: _, ...request } = effect;
      const before = lastReport();
      async function isMade(wasRefused: boolean): Promise<boolean> {
        if (wasRefused) await delay(FIRST_REPORT_MS);
        if (lastReport() !== before || version() === request.version) return true;
        if (wasRefused) return false;
        // The upgrade may have started, since the machine doesn't repeat its reports.
        throw new Error('no_report');
      }
      return { type: 'answered', payload: await calls.start(request, { isMade }) };
    }
    return { type: 'lookedUp', latest: await calls.newestVersion(), version: version() };
  }

  function observe(): void {
    const end = calls.observe(() => {
      if (endObservation !== end) return;
      endObservation = null;
      dispatch({ type: 'reportsLost' });
    });
    endObservation = end;
  }

  async function checkVersion(target: string): Promise<void> {
    // Without a target, no report has named the new version.
    const latest = target || (await calls.newestVersion().catch(() => ''));
    if (latest && machine()?.online)
      dispatch({ type: 'versionChecked', latest, version: version() });
  }

  function checkAgain(type: 'retried' | 'versionChanged'): void {
    if (!endObservation) observe();
    dispatch({ type });
  }

  return {
    ...readable(store),

    start() {
      let knownVersion = version();
      const stopListening = useMachinesStore.subscribe(({ upgradeStates }, before) => {
        const record = upgradeStates[machineId];
        if (record && record !== before.upgradeStates[machineId]) {
          dispatch({ type: 'reported', record });
        }
        if (version() === knownVersion) return;
        knownVersion = version();
        checkAgain('versionChanged');
      });
      stopListeners = [stopListening, () => endObservation?.()];
      store.setState(INITIAL);
      silence.start();
      observe();
      dispatch({ type: 'opened', version: version(), record: lastReport() });
      // The machine may have restarted while the dialog was closed. Its version shows whether it has.
      const { step, reported } = store.getState();
      const isBeforeRestart = upgradeProgressIndex(reported) < upgradeProgressIndex('starting');
      if (step.kind === 'upgrading' && isBeforeRestart) void checkVersion(step.latest);
    },

    stop() {
      for (const end of stopListeners.splice(0)) end();
      requests.cancel();
      silence.stop();
      clearInterval(versionTimer);
    },

    checkUpdate: () => checkAgain('retried'),

    /** The primary button confirms a major version, or starts the upgrade. */
    handleUpgrade: () =>
      dispatch({ type: 'pressed', online: !!machine()?.online, version: version() }),
  };
}

import { compareVersions, type VersionChange } from '@/machines/cliVersion';
import { nonEmptyText } from '@/model/read/fields';
import type { MachineUpgradeState } from '@/model/stores/machinesStore';

type FailureKey =
  | 'machine_upgrade_check_failed'
  | 'machine_upgrade_machine_offline'
  | 'machine_upgrade_request_failed'
  | 'machine_upgrade_unknown_error'
  | 'machine_upgrade_failed'
  | 'machine_upgrade_tasks_interrupted'
  | 'machine_upgrade_recovery_failed'
  | 'machine_upgrade_restart_timeout'
  | 'failure_unconfirmed';

/**
 *  opened, Retry ─▶ checking ─ nothing newer ─▶ upToDate ◀─ "already latest" ─┐
 *                      │ newer                     ▲ nothing newer            │
 *                      ▼                           │                          │
 *                    ready ─ press (twice for ─▶ checking, to start ─▶ upgrading ─▶ success
 *                      ▲       a major one)        │
 *                      └───── another major ───────┘
 *
 * A report of the daemon leads from any state to upgrading, success or failed. If a report from before the
 * dialog was opened says that an upgrade is running, the dialog shows this at once. Other earlier reports
 * count only if `isOutdated` is false after the lookup.
 * The state is also checking after the machine's version has changed, unless an upgrade was started or
 * reported since the last check.
 * The state is also failed after a failed lookup, a request that failed before any report, a press while the
 * machine is offline, and a long time without reports.
 */
export type MachineUpgradeStep =
  | { kind: 'checking'; toStart: boolean }
  | { kind: 'upToDate' }
  | { kind: 'ready'; latest: string; changeType: VersionChange }
  /** `isInstalled`: the machine has the new version, but it may still be recovering its tasks. */
  | { kind: 'upgrading'; latest: string; isInstalled?: boolean }
  | { kind: 'success'; from: string; to: string }
  /** `text` is the reason, if it is known. Otherwise the text of `key` is shown. */
  | { kind: 'failed'; key: FailureKey; text?: string; rolledBack?: boolean };

export interface Upgrade {
  step: MachineUpgradeStep;
  /** The machine's version when the dialog opened, or when the upgrade was started. */
  from: string;
  /** The major version that the person has confirmed. */
  confirmedMajor: string | null;
  /** Whether an upgrade was started or reported since the last check for a newer version. */
  hasBegun: boolean;
  /** The last state that the daemon has reported of this upgrade. */
  reported: string | null;
  /** The last report from before the dialog was opened. `isOutdated` decides whether it still counts. */
  last?: MachineUpgradeState;
}

/** `version` is the machine's version at that moment, or empty if the machine reports none. */
export type UpgradeEvent =
  | { type: 'opened'; version: string; record: MachineUpgradeState | undefined }
  | { type: 'retried' }
  /** The machine's version has changed. If no upgrade has begun here, somebody has upgraded it in its terminal. */
  | { type: 'versionChanged' }
  | { type: 'lookedUp'; latest: string; version: string }
  | { type: 'pressed'; online: boolean; version: string }
  | { type: 'answered'; payload: Record<string, unknown> }
  | {
      type: 'callFailed';
      key: 'machine_upgrade_request_failed' | 'failure_unconfirmed';
      text: string;
    }
  | { type: 'reported'; record: MachineUpgradeState }
  | { type: 'versionChecked'; latest: string; version: string }
  | { type: 'timedOut' }
  /** The machine's reports can't be received. */
  | { type: 'reportsLost' };

export type UpgradeEffect =
  | { type: 'lookUp' }
  | { type: 'start'; version: string; confirmedMajor: boolean }
  | { type: 'recordVersion'; version: string };

type Outcome = [Upgrade, UpgradeEffect?];

export const INITIAL: Upgrade = {
  step: { kind: 'checking', toStart: false },
  from: '',
  confirmedMajor: null,
  hasBegun: false,
  reported: null,
};

export function advanceUpgrade(upgrade: Upgrade, event: UpgradeEvent): Outcome {
  const { step } = upgrade;
  const to = (next: MachineUpgradeStep, effect?: UpgradeEffect): Outcome => [
    { ...upgrade, step: next },
    effect,
  ];

  switch (event.type) {
    case 'opened': {
      const opened = { ...INITIAL, from: event.version };
      const resumed = event.record ? withReport(opened, event.record) : opened;
      if (resumed.step.kind === 'upgrading') return [resumed];
      return [{ ...opened, last: event.record }, { type: 'lookUp' }];
    }
    case 'retried':
      return step.kind === 'failed' ? checkedAgain(upgrade) : [upgrade];
    case 'versionChanged':
      if (upgrade.hasBegun) return [upgrade];
      // The running check has not judged the last report yet.
      return checkedAgain(upgrade, step.kind === 'checking' ? upgrade.last : undefined);
    case 'lookedUp': {
      if (step.kind !== 'checking') return [upgrade];
      const { latest } = event;
      const changeType = compareVersions(event.version || upgrade.from || '0.0.0', latest);
      if (upgrade.last && !isOutdated(upgrade.last, latest, changeType === 'none')) {
        const ended = withReport({ ...upgrade, last: undefined }, upgrade.last);
        if (ended.step.kind !== 'checking') return [ended];
      }
      if (changeType === 'none') {
        const record = { type: 'recordVersion', version: latest } as const;
        return to({ kind: 'upToDate' }, step.toStart ? record : undefined);
      }
      const confirmedMajor = upgrade.confirmedMajor === latest;
      return step.toStart && (changeType !== 'major' || confirmedMajor)
        ? to({ kind: 'upgrading', latest }, { type: 'start', version: latest, confirmedMajor })
        : [{ ...upgrade, step: { kind: 'ready', latest, changeType }, hasBegun: false }];
    }
    case 'pressed':
      if (step.kind !== 'ready') return [upgrade];
      if (needsConfirmation(upgrade)) return [{ ...upgrade, confirmedMajor: step.latest }];
      if (!event.online) return to(failed('machine_upgrade_machine_offline'));
      return [
        {
          ...upgrade,
          step: { kind: 'checking', toStart: true },
          from: event.version,
          hasBegun: true,
          reported: null,
        },
        { type: 'lookUp' },
      ];
    case 'answered': {
      if (step.kind !== 'upgrading' || event.payload.alreadyLatest !== true) return [upgrade];
      const version = nonEmptyText(event.payload.version) ?? step.latest;
      return to({ kind: 'upToDate' }, { type: 'recordVersion', version });
    }
    case 'callFailed':
      if (step.kind !== 'checking' && step.kind !== 'upgrading') return [upgrade];
      // The machine has started the upgrade, so only the answer to the request was lost.
      if (step.kind === 'upgrading' && upgrade.reported) return [upgrade];
      return step.kind === 'checking' && !step.toStart
        ? to(failed('machine_upgrade_check_failed'))
        : to(failed(event.key, event.text));
    case 'reported':
      return [withReport(upgrade, event.record)];
    case 'versionChecked': {
      if (step.kind !== 'upgrading') return [upgrade];
      const isInstalled = event.version === event.latest;
      // The machine doesn't repeat its reports. If the last ones were lost, its version shows that the
      // upgrade has worked. But while the machine recovers its tasks, the upgrade can still fail.
      if (upgrade.reported === 'recovering') {
        if (isInstalled === !!step.isInstalled) return [upgrade];
        return to({ kind: 'upgrading', latest: event.latest, isInstalled });
      }
      return isInstalled
        ? to({ kind: 'success', from: upgrade.from, to: event.version })
        : [upgrade];
    }
    case 'timedOut': {
      if (step.kind !== 'upgrading') return [upgrade];
      if (step.isInstalled) return to({ kind: 'success', from: upgrade.from, to: step.latest });
      const isRestarting = upgrade.reported === 'restarting';
      const key = isRestarting
        ? 'machine_upgrade_restart_timeout'
        : 'machine_upgrade_unknown_error';
      return [{ ...upgrade, step: failed(key), reported: null }];
    }
    case 'reportsLost':
      return step.kind === 'success' ? [upgrade] : to(failed('machine_upgrade_check_failed'));
  }
}

const checkedAgain = (upgrade: Upgrade, last?: MachineUpgradeState): Outcome => [
  { ...upgrade, step: INITIAL.step, hasBegun: false, reported: null, last },
  { type: 'lookUp' },
];

/**
 * Whether an earlier report no longer counts, because there is a newer version or because the installed
 * version contradicts the report.
 */
function isOutdated(
  { state, to, version }: MachineUpgradeState,
  latest: string,
  isUpToDate: boolean,
): boolean {
  if (compareVersions(to ?? version ?? latest, latest) !== 'none') return true;
  if (state === 'success' || state === 'healthy') return !isUpToDate;
  return isUpToDate && ['failed', 'rolledback', 'rolled_back'].includes(state);
}

const failed = (key: FailureKey, text?: string) => ({ kind: 'failed', key, text }) as const;

const withReport = (upgrade: Upgrade, record: MachineUpgradeState): Upgrade => ({
  ...upgrade,
  step: reportedStep(upgrade, record),
  hasBegun: true,
  reported: record.state,
});

function reportedStep({ step, from }: Upgrade, record: MachineUpgradeState): MachineUpgradeStep {
  switch (record.state) {
    case 'success':
    case 'healthy':
      return record.to ? { kind: 'success', from: record.from || from, to: record.to } : step;
    case 'failed':
      return failed('machine_upgrade_unknown_error', record.error);
    case 'rolledback':
    case 'rolled_back':
      return { ...failed('machine_upgrade_failed', record.reason), rolledBack: true };
    case 'interrupted_by_upgrade':
      return failed('machine_upgrade_tasks_interrupted');
    case 'recovery_failed':
      return failed('machine_upgrade_recovery_failed', record.error);
    case 'downloading':
    case 'installing':
    case 'verifying':
    case 'restarting':
    case 'waiting_for_daemon':
    case 'starting':
    case 'recovering':
      if (step.kind === 'upgrading') return step;
      return { kind: 'upgrading', latest: record.version || record.to || '' };
    default:
      return step;
  }
}

/** Whether the next press only confirms a major version, and doesn't start the upgrade yet. */
export const needsConfirmation = ({ step, confirmedMajor }: Upgrade): boolean =>
  step.kind === 'ready' && step.changeType === 'major' && confirmedMajor !== step.latest;

/** The index of the active row in `UpgradeProgress`. While the daemon restarts, it is the first row again. */
export function upgradeProgressIndex(state: string | null | undefined): number {
  if (state === 'installing' || state === 'verifying') return 1;
  if (state === 'starting') return 2;
  return state === 'recovering' ? 3 : 0;
}

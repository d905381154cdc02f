import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createMachineUpgrade, type UpgradeCalls } from '@/machines/upgrade/machineUpgrade';
import { upgradeProgressIndex } from '@/machines/upgrade/upgradeSteps';
import { NoAnswerError } from '@/model/failure/noAnswer';
import type { Machine } from '@/model/machine/machine';
import { DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT } from '@/model/relay/relayConnectivity';
import { type MachineUpgradeEvent, useMachinesStore } from '@/model/stores/machinesStore';
import { accountRuntime } from '@/sync/account/accountRuntime';

type Report = Omit<MachineUpgradeEvent, 'machineId'>;

const machines = useMachinesStore.getState();
const report = (record: Report) => machines.handleUpgradeEvent({ machineId: 'm1', ...record });
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const connect = (phase: 'connected' | 'recovering') =>
  vi
    .spyOn(accountRuntime, 'getConnectivitySnapshot')
    .mockReturnValue({ ...DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT, phase });

beforeEach(() => {
  vi.useFakeTimers();
  const machine = { id: 'm1', online: true, cliVersion: '0.3.70' } as Machine;
  useMachinesStore.setState({ machines: [machine], upgradeStates: {} });
  connect('connected');
});
afterEach(() => void vi.useRealTimers());

async function open(newest = '0.4.0') {
  const release = vi.fn();
  const calls = {
    newestVersion: vi.fn(async () => newest),
    start: vi.fn<UpgradeCalls['start']>(async () => ({})),
    observe: vi.fn<UpgradeCalls['observe']>(() => release),
    recordVersion: vi.fn(),
    isCurrent: vi.fn(() => true),
  };
  const model = createMachineUpgrade('m1', calls);
  model.start();
  onTestFinished(model.stop);
  await pass();
  async function press() {
    model.handleUpgrade();
    await pass();
  }
  const started = () => calls.start.mock.calls.map(([request]) => request);
  return { model, calls, started, release, press, step: () => model.getState().step };
}

test('a major version needs two presses, and a newer major version must be confirmed again', async () => {
  const { calls, started, press, step } = await open('1.0.0');
  await press();
  calls.newestVersion.mockResolvedValue('2.0.0');
  await press();
  expect(step()).toEqual({ kind: 'ready', latest: '2.0.0', changeType: 'major' });
  await press();
  expect(calls.start).not.toHaveBeenCalled();
  await press();
  expect(started()).toEqual([{ version: '2.0.0', confirmedMajor: true }]);
});

test('one request starts the upgrade, and only the machine’s reports move the progress on', async () => {
  const { model, started, press, step } = await open();
  await Promise.all([press(), press()]);
  expect(started()).toEqual([{ version: '0.4.0', confirmedMajor: false }]);

  const row = () => upgradeProgressIndex(model.getState().reported);
  const rows = [row()];
  for (const state of ['downloading', 'installing', 'restarting', 'starting', 'recovering']) {
    report({ state });
    rows.push(row());
    expect(step()).toEqual({ kind: 'upgrading', latest: '0.4.0' });
  }
  expect(rows).toEqual([0, 0, 1, 0, 2, 3]);
  report({ state: 'success', to: '0.4.0' });
  expect(step()).toEqual({ kind: 'success', from: '0.3.70', to: '0.4.0' });
});

test.each<[Report, object]>([
  [
    { state: 'healthy', to: '0.4.0' },
    { kind: 'success', to: '0.4.0' },
  ],
  [
    { state: 'failed', error: 'disk' },
    { kind: 'failed', text: 'disk' },
  ],
  [
    { state: 'rolledback', reason: 'crash' },
    { kind: 'failed', text: 'crash', rolledBack: true },
  ],
  [{ state: 'interrupted_by_upgrade' }, { key: 'machine_upgrade_tasks_interrupted' }],
  [{ state: 'recovery_failed' }, { key: 'machine_upgrade_recovery_failed' }],
  [
    { state: 'starting', to: '0.4.0' },
    { kind: 'upgrading', latest: '0.4.0' },
  ],
])('opened after the report %j, the dialog shows %j', async (record, shown) => {
  report(record);
  const { step } = await open();
  expect(step()).toMatchObject(shown);
});

test.each<Report>([
  { state: 'success', to: '0.3.70' },
  { state: 'rolledback', to: '0.3.75' },
])('the report %j no longer counts when there is a newer version', async (record) => {
  report(record);
  const { calls, press, step } = await open();
  expect(step()).toMatchObject({ kind: 'ready', latest: '0.4.0' });
  await press();
  expect(calls.start).toHaveBeenCalledOnce();
});

test.each<[Report, installed: string, shown: string]>([
  [{ state: 'rolledback', to: '0.4.0' }, '0.4.0', 'upToDate'],
  [{ state: 'failed', error: 'disk' }, '0.4.0', 'upToDate'],
  [{ state: 'success', to: '0.4.0' }, '0.3.70', 'ready'],
])(
  'the earlier report %j is ignored if the computer has version %s now',
  async (record, installed, shown) => {
    report(record);
    machines.updateMachineCliVersion('m1', installed);
    expect((await open()).step().kind).toBe(shown);
  },
);

test.each(['success', 'dreaming'])(
  'the report "%s" without a version has no effect on the running check',
  async (state) => {
    report({ state });
    const opening = open();
    report({ state });
    expect((await opening).step()).toMatchObject({ kind: 'ready', changeType: 'minor' });
  },
);

test('after an upgrade in the terminal, the dialog checks again, and offers only what is newer still', async () => {
  const { calls, press, step } = await open('1.0.0');
  await press();
  machines.updateMachineStatus('m1', true, { cliVersion: '1.0.0' });
  await pass();
  expect(step()).toEqual({ kind: 'upToDate' });

  let answer = (_: string) => {};
  calls.newestVersion.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  machines.updateMachineStatus('m1', true, { cliVersion: '0.9.0' });
  calls.newestVersion.mockResolvedValue('1.0.1');
  machines.updateMachineStatus('m1', true, { cliVersion: '1.0.0' });
  await pass();
  answer('1.0.0');
  await pass();
  expect(step()).toEqual({ kind: 'ready', latest: '1.0.1', changeType: 'patch' });
});

test.each<[string, Report | null, string]>([
  ['was started here and has failed', { state: 'failed', error: 'disk' }, 'failed'],
  ['was started here and was not needed', null, 'upToDate'],
])('if an upgrade %s, a new version does not start a check', async (_, record, shown) => {
  const { calls, press, step } = await open();
  if (!record) calls.start.mockResolvedValue({ alreadyLatest: true, version: '0.4.0' });
  await press();
  if (record) report(record);
  const lookups = calls.newestVersion.mock.calls.length;
  machines.updateMachineStatus('m1', true, { cliVersion: '0.4.0' });
  await pass();
  expect([step().kind, calls.newestVersion.mock.calls.length]).toEqual([shown, lookups]);
});

test('if the machine reports an upgrade while the newest version is looked up, no second upgrade starts', async () => {
  const { calls, press, step } = await open();
  calls.newestVersion.mockImplementationOnce(async () => {
    await Promise.resolve();
    report({ state: 'installing' });
    throw new Error('late');
  });
  await press();
  expect(step().kind).toBe('upgrading');
  expect(calls.start).not.toHaveBeenCalled();
});

test('each failure says what failed, and Retry checks again', async () => {
  const { model, calls, press, step } = await open();
  const retry = async () => {
    model.checkUpdate();
    await pass();
  };
  calls.start.mockRejectedValueOnce(new Error('Only the owner'));
  await press();
  expect(step()).toMatchObject({ kind: 'failed', text: 'Only the owner' });

  await retry();
  calls.newestVersion.mockRejectedValueOnce(new NoAnswerError('fetch failed: 网络连接已中断。'));
  await press();
  expect(step()).toMatchObject({ kind: 'failed', text: '连接已中断' });

  calls.newestVersion.mockRejectedValueOnce(new Error('Failed to fetch'));
  await retry();
  expect(step()).toEqual({ kind: 'failed', key: 'machine_upgrade_check_failed' });

  await retry();
  machines.updateMachineStatus('m1', false);
  await press();
  expect(step()).toEqual({ kind: 'failed', key: 'machine_upgrade_machine_offline' });
  expect(calls.start).toHaveBeenCalledOnce();
});

test('after the first report, a lost answer to the start request does not matter', async () => {
  const { calls, press, step } = await open();
  const late = () =>
    new Promise<never>((_, reject) => setTimeout(reject, 30_000, new Error('late')));
  calls.start.mockImplementation(late);
  await press();
  await pass(29_999);
  report({ state: 'downloading' });
  await pass(1);
  expect(step().kind).toBe('upgrading');
  report({ state: 'success', to: '0.4.0' });
  expect(step().kind).toBe('success');
});

test('if the machine’s reports can’t be received, no upgrade starts, and Retry asks for them again', async () => {
  const { model, calls, release, step } = await open();
  calls.observe.mock.calls[0]?.[0]();
  expect(step()).toMatchObject({ kind: 'failed', key: 'machine_upgrade_check_failed' });
  model.checkUpdate();
  await pass();
  expect(step().kind).toBe('ready');
  expect(calls.observe).toHaveBeenCalledTimes(2);
  model.stop();
  expect(release).toHaveBeenCalledOnce();
});

test('if the machine already has the newest version, that version is recorded', async () => {
  const { calls, press, step } = await open();
  calls.start.mockResolvedValue({ alreadyLatest: true, version: '0.4.1' });
  await press();
  expect([step().kind, calls.recordVersion.mock.calls]).toEqual(['upToDate', [['0.4.1']]]);
});

test('a restart times out after ten minutes, however often it is reported', async () => {
  const { press, step } = await open();
  await press();
  report({ state: 'restarting' });
  await pass(599_999);
  report({ state: 'restarting' });
  expect(step().kind).toBe('upgrading');
  await pass(1);
  expect(step()).toEqual({ kind: 'failed', key: 'machine_upgrade_restart_timeout' });
});

test('an upgrade can be retried ten minutes after its last report', async () => {
  const { model, press, step } = await open();
  await press();
  report({ state: 'downloading' });
  await pass(595_000);
  report({ state: 'downloading' });
  await pass(599_999);
  expect(step().kind).toBe('upgrading');
  await pass(1);
  expect(step()).toEqual({ kind: 'failed', key: 'machine_upgrade_unknown_error' });
  model.checkUpdate();
  await pass();
  expect(step().kind).toBe('ready');
});

test("if the last reports are lost, the machine's new version shows that the upgrade has worked", async () => {
  report({ state: 'installing' });
  const { step } = await open();
  await pass(120_000);
  expect(step().kind).toBe('upgrading');
  machines.updateMachineStatus('m1', true, { cliVersion: '0.4.0' });
  await pass(60_000);
  expect(step()).toEqual({ kind: 'success', from: '0.3.70', to: '0.4.0' });
});

test.each([
  ['0.4.0', '0.4.0', { kind: 'success', from: '0.3.70', to: '0.4.0' }],
  ['0.3.70', '0.3.70', { kind: 'failed', key: 'machine_upgrade_unknown_error' }],
  ['0.4.0', '0.3.70', { kind: 'failed', key: 'machine_upgrade_unknown_error' }],
])(
  'while the machine recovers its tasks, the version (%s, then %s) decides only after ten silent minutes',
  async (first, last, end) => {
    const { press, step } = await open();
    await press();
    report({ state: 'recovering', to: '0.4.0' });
    machines.updateMachineStatus('m1', true, { cliVersion: first });
    await pass(120_000);
    machines.updateMachineStatus('m1', true, { cliVersion: last });
    await pass(479_999);
    expect(step().kind).toBe('upgrading');
    await pass(1);
    expect(step()).toEqual(end);
  },
);

test('after a sleep, the reports have two minutes from the new connection on to arrive', async () => {
  const { press, step } = await open();
  await press();
  report({ state: 'restarting' });
  vi.setSystemTime(Date.now() + 900_000);
  await pass(10_000);
  connect('recovering');
  await pass(300_000);
  connect('connected');
  await pass(115_000);
  expect(step().kind).toBe('upgrading');
  await pass(5000);
  expect(step()).toEqual({ kind: 'failed', key: 'machine_upgrade_restart_timeout' });
});

test('a dialog that is opened an hour after the last report doesn’t wait for the next one', async () => {
  report({ state: 'recovering', to: '0.4.0' });
  machines.updateMachineStatus('m1', true, { cliVersion: '0.4.0' });
  await pass(3_600_000);
  const { step } = await open();
  await pass(120_000);
  expect(step()).toMatchObject({ kind: 'success', to: '0.4.0' });
});

test('a dialog that is opened again after the restart doesn’t wait for the restart', async () => {
  report({ state: 'restarting', to: '0.4.0' });
  machines.updateMachineStatus('m1', true, { cliVersion: '0.4.0' });
  expect((await open()).step()).toMatchObject({ kind: 'success', to: '0.4.0' });
});

test.each(['dialog', 'account'])('no upgrade starts after leaving the %s', async (gone) => {
  const { model, calls, release } = await open();
  model.handleUpgrade();
  if (gone === 'dialog') model.stop();
  else calls.isCurrent.mockReturnValue(false);
  await pass();
  model.stop();
  expect(calls.start).not.toHaveBeenCalled();
  expect(release).toHaveBeenCalledOnce();
});

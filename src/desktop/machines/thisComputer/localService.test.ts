import { expect, test, vi } from 'vitest';
import type {
  DesktopControlBridge,
  DesktopControlState,
  DesktopControlStatus,
} from '@/platform/desktopHost/bridge';
import { createDesktopControl } from './desktopControl';
import {
  type DesktopControlStateOptions,
  getDesktopControlStateKey,
  isServiceRunning,
  resolveDesktopLocalServicePresentation,
  runDesktopLocalServiceAction,
} from './localService';
import { createLocalServiceActions } from './localServiceActions';
import { getDesktopConnectorSourceLabel, getDesktopControlDescription } from './localServiceTexts';

const running: DesktopControlStatus = {
  machineId: 'm1',
  running: true,
  paired: true,
  stale: false,
  remoteAccessDisabled: false,
  launcher: 'global-cli',
};
const stopped = { running: false, remoteAccessDisabled: true };

test.each<
  [Partial<DesktopControlStatus> | null, DesktopControlStateOptions, string, string, string | null]
>([
  [{}, { setupRunning: true }, 'setup-running', 'checking', null],
  [{}, { connectorMissing: true }, 'missing-connector', 'attention', null],
  [null, {}, 'loading', 'checking', null],
  [{ launcher: 'desktop-managed' }, {}, 'unsupported-source', 'attention', null],
  [{ launcher: 'unknown' }, {}, 'unsupported-source', 'attention', null],
  [{ launcher: 'unknown', running: false }, {}, 'paused', 'stopped', 'start'],
  [{ error: 'its protocol is incompatible' }, {}, 'incompatible', 'attention', null],
  [{ error: 'crashed' }, {}, 'error', 'attention', 'stop'],
  [{ paired: false }, {}, 'unpaired', 'attention', null],
  [{ remoteAccessDisabled: true }, {}, 'error', 'attention', 'stop'],
  [stopped, {}, 'paused', 'stopped', 'start'],
  [{}, { serverOnline: true }, 'connected', 'running', 'stop'],
  [{}, {}, 'service-running', 'running', 'stop'],
  [{ stale: true }, {}, 'stopped', 'stopped', 'start'],
])('status %j with options %j gives "%s"', (fields, options, key, shown, toggle) => {
  const status = fields && { ...running, ...fields };
  const state = getDesktopControlStateKey(status, options);
  const presentation = resolveDesktopLocalServicePresentation({
    state,
    matchingMachine: true,
    bridgeAvailable: true,
    running: isServiceRunning(status),
    actionFailed: false,
  });
  expect(state).toBe(key);
  expect(presentation).toMatchObject({ status: shown, canToggle: toggle !== null });
  if (toggle) expect(presentation.toggle).toBe(toggle);
});

test.each([
  ['start', { ...running, stale: true }, 'failed'],
  ['start', { ...running, error: 'port in use' }, 'port in use'],
  ['stop', { ...running, running: false }, 'failed'],
  ['stop', { ...running, remoteAccessDisabled: true }, 'failed'],
] as const)('a %s fails if the host then reports %j', async (action, status, text) => {
  const bridge = { startDaemon: async () => status, stopDaemon: async () => status };
  await expect(runDesktopLocalServiceAction(bridge, action, 'failed')).rejects.toThrow(text);
});

test('the client’s description names its source and the problem', () => {
  const old = { ...running, launcher: 'desktop-managed', cliVersion: '0.2.1' } as const;
  expect(getDesktopConnectorSourceLabel(old, null)).toBe('不受支持的旧版 Client · 0.2.1');
  expect(getDesktopConnectorSourceLabel(null, { kind: 'global-cli' })).toBe('独立 Client');
  expect(getDesktopControlDescription(running, { serverMachineKnown: false })).toContain(
    '还没有在服务器机器列表中',
  );
});

const stateWith = (fields: Partial<DesktopControlState>): DesktopControlState => ({
  status: running,
  appVersion: '',
  connectorSource: null,
  setupRunning: false,
  setupLog: [],
  ...fields,
});

test('if reading the state fails, the known state stays; the host’s next report clears the error', async () => {
  const end = vi.fn();
  const bridge = {
    getState: vi.fn(async () => stateWith({ appVersion: '2.0.0' })),
    onStateChange: vi.fn((_listener: (state: DesktopControlState) => void) => end),
    onSetupEvent: vi.fn((_listener: (event: { type: string }) => void) => end),
    startDaemon: async () => running,
    stopDaemon: async () => running,
  };
  const control = createDesktopControl({ available: true, bridge });
  control.start();
  await control.refresh();
  bridge.getState.mockRejectedValueOnce(new Error('busy'));
  await control.refresh();
  expect(control.getState()).toMatchObject({ loading: false, error: 'busy', status: running });

  bridge.onStateChange.mock.calls[0]?.[0](stateWith({ status: null }));
  expect(control.getState()).toMatchObject({ error: null, status: null, appVersion: '2.0.0' });
  const noteSetup = bridge.onSetupEvent.mock.calls[0]?.[0];
  for (let step = 0; step <= 80; step++) noteSetup?.({ type: `step ${step}` });
  expect(control.getState().setupLog).toHaveLength(80);
  expect(control.getState().setupRunning).toBe(true);
  noteSetup?.({ type: 'completed' });
  expect(control.getState().setupRunning).toBe(false);
  control.stop();
  expect(end).toHaveBeenCalledTimes(2);
});

test('two quick clicks stop the service once, and an incomplete stop is a failure', async () => {
  const stopDaemon = vi.fn(async () => ({ ...running, running: false }));
  const refresh = vi.fn(async () => {});
  const actions = createLocalServiceActions({
    bridge: () => ({ stopDaemon }) as unknown as DesktopControlBridge,
    refresh,
    failedText: () => 'failed',
    isCurrent: () => true,
  });
  actions.start();
  await Promise.all([actions.toggle('stop'), actions.toggle('stop')]);
  expect(stopDaemon).toHaveBeenCalledOnce();
  expect(refresh).toHaveBeenCalledOnce();
  expect(actions.getState()).toEqual({ busy: false, failure: 'failed' });
  await actions.exportLog();
  expect(actions.getState().failure).toBe('failed');
});

import { beforeEach, expect, it } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import { useMachinesStore } from '@/model/stores/machinesStore';

const machine: Machine = {
  id: 'm1',
  name: 'Studio',
  os: 'linux',
  agentList: ['codex', 'openclaw', 'acp:helper'],
  agents: [{ type: 'openclaw' }, { type: 'codex' }],
  paired: true,
  online: false,
  lastSeen: '2026-03-01T10:00:00.000Z',
  cliVersion: '0.3.65',
  autoUpgrade: 'patch',
  daemonInstallationId: 'd1',
  remoteAccessDisabledAt: '2026-03-01T10:00:00.000Z',
};

const store = useMachinesStore.getState;

beforeEach(() => {
  useMachinesStore.setState(useMachinesStore.getInitialState(), true);
  store().setMachines([machine]);
});

it('keeps only agents that this client offers', () => {
  expect(store().machines[0]).toMatchObject({
    agentList: ['codex', 'acp:helper'],
    agents: [{ type: 'codex' }],
  });
});

it('keeps the fields that a status report leaves out', () => {
  store().updateMachineStatus('m1', true, {
    region: '',
    cliVersion: undefined,
    daemonInstallationId: '',
    sessionSyncCapabilities: [],
  });
  expect(store().machines[0]).toMatchObject({
    online: true,
    cliVersion: '0.3.65',
    autoUpgrade: 'patch',
    daemonInstallationId: 'd1',
    remoteAccessDisabledAt: machine.remoteAccessDisabledAt,
  });
  store().updateMachineStatus('m1', true, {
    region: 'eu',
    cliVersion: '0.4.0',
    autoUpgrade: 'none',
    remoteAccessDisabledAt: null,
  });
  expect(store().machines[0]).toMatchObject({
    region: 'eu',
    cliVersion: '0.4.0',
    autoUpgrade: 'none',
    remoteAccessDisabledAt: null,
  });
});

it('replaces the progress of an upgrade, and stores the new version after a finished one', () => {
  const receivedAt = expect.any(Number);
  const event = { machineId: 'm1', from: '0.3.65', to: '0.4.0', version: '0.4.0', progress: 40 };
  store().handleUpgradeEvent({ ...event, state: 'restarting' });
  store().handleUpgradeEvent({ ...event, state: 'downloading' });
  expect(store().upgradeStates.m1).toEqual({
    state: 'downloading',
    receivedAt,
    version: '0.4.0',
    progress: 40,
  });
  expect(store().machines[0]?.cliVersion).toBe('0.3.65');
  store().handleUpgradeEvent({ ...event, state: 'healthy' });
  expect(store().upgradeStates.m1).toEqual({ state: 'healthy', receivedAt, to: '0.4.0' });
  // A state that this client doesn't know. Every object has a member with this name.
  store().handleUpgradeEvent({ ...event, state: '__proto__' });
  expect(store().upgradeStates.m1).toEqual({ state: '__proto__', receivedAt });
  expect(store().machines[0]?.cliVersion).toBe('0.4.0');
});

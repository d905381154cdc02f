import { expect, onTestFinished, test, vi } from 'vitest';
import { i18n } from '@/i18n/setup';
import {
  createMachineCommands,
  type MachineCommandCalls,
} from '@/machines/commands/machineCommands';
import type { Machine } from '@/model/machine/machine';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { createMachineDetail } from './machineDetail';
import { describeInstalledAgents, describeSharing } from './machineSummaries';

const TIME = '2026-05-01T10:00:00.000Z';
const studio = {
  id: 'm1',
  online: true,
  autoUpgrade: 'patch',
  agentList: [] as string[],
} as Machine;
const held = () => useMachinesStore.getState().machines[0];

function detailOf(fields: Partial<Machine> = {}) {
  const { setMachines, updateMachineStatus } = useMachinesStore.getState();
  setMachines([{ ...studio, ...fields }]);
  const tell = vi.fn<MachineCommandCalls['tell']>(async () => ({ remoteAccessDisabledAt: TIME }));
  const reloadMachines = vi.fn(() => Promise.reject(new Error('offline')));
  const commands = createMachineCommands('m1', {
    machine: held,
    listMachines: reloadMachines,
    rename: async () => {},
    remove: async () => {},
    tell,
    record: (online, status) => updateMachineStatus('m1', online, status),
  });
  return { ...createMachineDetail(commands, reloadMachines), tell, reloadMachines };
}

test('a pause is sent once and shown at once, even if the list then fails', async () => {
  const detail = detailOf();
  await Promise.all([detail.confirmPause(), detail.confirmPause()]);
  expect(detail.tell).toHaveBeenCalledOnce();
  expect(detail.reloadMachines).toHaveBeenCalledOnce();
  expect(held()).toEqual({ ...studio, online: false, remoteAccessDisabledAt: TIME });
  expect(detail.getState()).toMatchObject({ pause: 'idle', pauseFailure: null });
});

test('after a failed pause the question stays open, and the machine is unchanged', async () => {
  const detail = detailOf();
  detail.tell.mockRejectedValue(new Error('Busy'));
  await detail.confirmPause();
  expect(detail.getState()).toMatchObject({ pause: 'confirming', pauseFailure: { text: 'Busy' } });
  expect(held()).toEqual(studio);
});

test.each(['before', 'after'])(
  'the question closes when the service reports the pause %s the request has failed',
  async (when) => {
    const detail = detailOf();
    detail.start();
    onTestFinished(detail.stop);
    detail.tell.mockRejectedValue(new Error('Request 1 timed out'));
    const asked = detail.confirmPause();
    if (when === 'after') await asked;
    useMachinesStore.getState().setMachines([{ ...studio, remoteAccessDisabledAt: TIME }]);
    await asked;
    expect(detail.getState()).toMatchObject({ pause: 'idle', pauseFailure: null });
  },
);

test.each([{ role: 'granted' }, { online: false }] as const)(
  'with %j no request is sent',
  async (fields) => {
    const detail = detailOf(fields);
    await detail.confirmPause();
    await detail.setAutoUpgrade(false);
    expect(detail.tell).not.toHaveBeenCalled();
  },
);

test('the switch moves only when the machine has accepted the setting, and no older status moves it back', async () => {
  const detail = detailOf();
  detail.tell.mockRejectedValueOnce(new Error('Busy'));
  await detail.setAutoUpgrade(false);
  expect([held()?.autoUpgrade, detail.getState().policyFailure?.text]).toEqual(['patch', 'Busy']);

  const saved = Promise.all([detail.setAutoUpgrade(false), detail.setAutoUpgrade(true)]);
  useMachinesStore.getState().updateMachineStatus('m1', false);
  await saved;
  expect(detail.tell).toHaveBeenCalledTimes(2);
  expect(held()).toMatchObject({ autoUpgrade: 'none', online: false });
  expect(detail.getState().policyFailure).toBeNull();
});

const t = i18n.getFixedT('en');
const tools = {
  agentList: ['acp:one', 'acp:two', 'acp:three', 'acp:four', 'retired'],
  agents: [
    { type: 'acp:one', authState: 'required' },
    { type: 'acp:two', authState: 'ready', runtime: { compatibility: 'version_mismatch' } },
    { type: 'acp:three', authState: 'ready' },
  ],
};

test.each([
  [{}, 'No installed Agents found'],
  [tools, '4 AI tools · 2 need attention'],
  [{ ...tools, agents: tools.agents.slice(1) }, '4 AI tools · 1 needs attention'],
  [{ ...tools, online: false }, 'Machine offline · 4 AI tools'],
])('the tools of a machine are summed up (%#)', (fields, summary) => {
  expect(describeInstalledAgents({ ...studio, ...fields }, t)).toBe(summary);
});

test.each([
  [3, ['A', ' ', 'B', 'C'], 'Shared with A、B and 3 people'],
  [2, ['', ''], 'Shared with 2 people'],
])('of %i people who share a machine, up to two with a name are named', (count, names, text) => {
  const sharing = { sharedCount: count, sharedWith: names, pendingShareCount: 1 };
  expect(describeSharing({ ...studio, ...sharing }, t)).toBe(
    `${text} · 1 invite awaiting acceptance`,
  );
});

import { expect, test, vi } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import { createMachineCommands, type MachineCommandCalls, newMachineName } from './machineCommands';

const studio = { id: 'm1', name: 'Studio', online: true, role: 'owner' } as Machine;
const PAUSED = { remoteAccessDisabledAt: '2026-05-01T10:00:00.000Z' };

function commandsOf(fields: Partial<Machine> = {}) {
  const calls = {
    machine: vi.fn((): Machine | undefined => ({ ...studio, ...fields })),
    listMachines: vi.fn(async () => [studio]),
    rename: vi.fn(async () => {}),
    remove: vi.fn(async () => {}),
    tell: vi.fn<MachineCommandCalls['tell']>(async () => PAUSED),
    record: vi.fn(),
  };
  return { ...calls, commands: createMachineCommands('m1', calls) };
}

test.each([
  ['pause', {}, { key: 'machine_pause_failed' }],
  ['pause', { remoteAccessDisabledAt: 'soon' }, { key: 'machine_pause_failed' }],
  [
    'pause',
    'Unknown method: machine.remote-access.pause',
    { key: 'machine_pause_upgrade_required' },
  ],
  ['pause', 'daemon upgrade_required', { key: 'machine_pause_upgrade_required' }],
  ['pause', 'Busy', { key: 'machine_pause_failed', text: 'Busy' }],
  ['setAutoUpgrade', 'Busy', { key: 'machine_auto_upgrade_failed', text: 'Busy' }],
] as const)('%s fails if the machine answers with %j', async (command, answer, failure) => {
  const { commands, tell, record } = commandsOf();
  if (typeof answer === 'string') tell.mockRejectedValue(new Error(answer));
  else tell.mockResolvedValue(answer);
  expect(await commands[command](true)).toEqual(failure);
  expect(record).not.toHaveBeenCalled();
});

test('a new setting is shown when the machine has accepted it, unless another account is signed in by then', async () => {
  const { commands, tell, record, machine } = commandsOf();
  expect(await commands.setAutoUpgrade(false)).toBeNull();
  expect(await commands.pause()).toBeNull();
  const done = [
    [true, { autoUpgrade: 'none' }],
    [false, PAUSED],
  ];
  expect(record.mock.calls).toEqual(done);
  tell.mockImplementation(async () => {
    machine.mockReturnValue(undefined);
    return PAUSED;
  });
  await commands.pause();
  expect(record.mock.calls).toEqual(done);
});

test.each([
  ['a shared machine', { role: 'granted' }, 'machines_permission_title'],
  ['an offline machine', { online: false }, 'machine_pause_failed'],
  ['a paused machine', PAUSED, 'machine_pause_failed'],
] as const)('%s is not asked to pause', async (_, fields, key) => {
  const { commands, tell } = commandsOf(fields);
  expect(await commands.pause()).toEqual({ key });
  expect(tell).not.toHaveBeenCalled();
});

test.each([
  [' Loft ', 'Studio', 'Studio', 'Loft'],
  [' Studio ', 'Desk', 'Studio', null],
  ['Desk', 'Desk', 'Studio', null],
  ['\u3000', 'Studio', 'Studio', null],
])(
  '%j is typed into a field that showed %j, while the machine is called %j: the new name is %j',
  (typed, opened, held, name) => {
    expect(newMachineName(typed, opened, held)).toBe(name);
  },
);

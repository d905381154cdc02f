/*
 * Tests the commands of a machine's owner with a mocked host and a machine record that each test
 * can adjust. `commandsOf` builds and starts them, because a command that is run before `start`
 * returns false at once. The tests then look at the returned boolean, the stored failure and the
 * calls that reached the host.
 */
import { expect, test, vi } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import { createMachineCommands, type MachineCommandCalls } from './machineCommands';

const studio = { id: 'm1', name: 'Studio', online: true, role: 'owner' } as Machine;
/**
 * Serves both as the host's answer to a pause and as fields of a record that is already paused.
 */
const PAUSED = { remoteAccessDisabledAt: '2026-05-01T10:00:00.000Z' };

function commandsOf(fields: Partial<Machine> = {}) {
  const calls = {
    machine: () => ({ ...studio, ...fields }),
    rename: vi.fn(async () => {}),
    remove: vi.fn(async () => {}),
    ask: vi.fn<MachineCommandCalls['ask']>(async () => PAUSED),
    isCurrent: vi.fn(() => true),
  };
  const commands = createMachineCommands(calls);
  commands.start();
  return { calls, commands };
}

test('one command runs at a time, and a new one clears what the last has said', async () => {
  const { calls, commands } = commandsOf();
  calls.rename.mockRejectedValueOnce(new Error('{"error":"Too long"}'));
  expect(await Promise.all([commands.rename(' Loft '), commands.remove()])).toEqual([false, false]);
  expect(commands.getState().failure).toEqual({ key: 'rename_failed', text: 'Too long' });
  expect(calls.rename.mock.calls).toEqual([['m1', 'Loft']]);
  expect(calls.remove).not.toHaveBeenCalled();

  expect(await commands.setAutoUpgrade(false)).toBe(true);
  expect(commands.getState()).toEqual({ pending: false, failure: null });
  // Compares just the first three arguments, so that anything else passed to `ask` doesn't matter
  // here.
  expect(calls.ask.mock.calls[0]?.slice(0, 3)).toEqual([
    'm1',
    'upgrade.set-policy',
    { policy: 'none' },
  ]);
});

// A string in the second column is the message of a rejected request, and an object is an answer
// that arrives. `{}` fails as well, because it lacks the time of the pause.
test.each([
  ['pause', {}, 'machine_pause_failed'],
  ['pause', 'upgrade_required', 'machine_pause_upgrade_required'],
  ['setAutoUpgrade', 'upgrade_required', 'machine_auto_upgrade_failed'],
] as const)('%s answered with %j has failed', async (command, answer, key) => {
  const { calls, commands } = commandsOf();
  if (typeof answer === 'string') calls.ask.mockRejectedValue(new Error(answer));
  else calls.ask.mockResolvedValue(answer);
  // `true` is the new setting for `setAutoUpgrade`. `pause` takes no argument and ignores it.
  expect(await commands[command](true)).toBe(false);
  expect(commands.getState().failure?.key).toBe(key);
});

test('a machine that is paused has been, although its answer was lost', async () => {
  const { calls, commands } = commandsOf();
  calls.ask.mockImplementation(async () => {
    // Replaces the record between the two times that `pause` reads it. The first read finds a
    // machine that is online and can be paused. The second, after the timeout, finds the time of
    // the pause, and so the error is discarded.
    calls.machine = () => ({ ...studio, online: false, ...PAUSED });
    throw new Error('Request req_1_1 timed out');
  });
  expect(await commands.pause()).toBe(true);
});

// The shared machine is turned away by the check of ownership that precedes each command, hence
// the different key. The other two pass that check and are stopped by `pause` itself.
test.each([
  ['a shared machine', { role: 'granted' }, 'machines_permission_title'],
  ['an offline machine', { online: false }, 'machine_pause_failed'],
  ['a paused machine', PAUSED, 'machine_pause_failed'],
] as const)('%s is not asked to pause', async (_, fields, key) => {
  const { calls, commands } = commandsOf(fields);
  expect(await commands.pause()).toBe(false);
  expect(commands.getState().failure?.key).toBe(key);
  expect(calls.ask).not.toHaveBeenCalled();
});

test.each(['page', 'account'])('what ends after its %s has gone says nothing', async (gone) => {
  const { calls, commands } = commandsOf();
  calls.remove.mockRejectedValue(new Error('late'));
  // The command checks the page and the account before its first wait, so the change below comes
  // after the request was sent and affects just what is done with its result.
  const removed = commands.remove();
  if (gone === 'page') commands.stop();
  else calls.isCurrent.mockReturnValue(false);
  expect(await removed).toBe(false);
  expect(commands.getState()).toEqual({ pending: false, failure: null });
});

/*
 * Runs the state of a machine's page against mocked host calls, and checks which dialog and which
 * failure it ends up with. `openPage` puts one machine into the shared store, starts the detail
 * and returns its methods together with the mocks. A test can therefore make a call fail, close
 * the page or change the account while a command is still waiting for its answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createMachineCommands } from '@/machines/commands/machineCommands';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { aMachine } from '@/projects/testing/accountFixtures';
import { createDesktopMachineDetail } from './desktopMachineDetail';

function openPage() {
  useMachinesStore.getState().setMachines([aMachine('m1')]);
  const calls = {
    machine: () => machineById('m1'),
    listMachines: async () => [],
    rename: vi.fn(async () => {}),
    remove: vi.fn(async () => {}),
    tell: vi.fn(async () => ({})),
  };
  const isCurrent = vi.fn(() => true);
  const tellFailure = vi.fn();
  const commands = createMachineCommands('m1', calls);
  const detail = createDesktopMachineDetail(commands, isCurrent, tellFailure);
  detail.start();
  // The machines store outlives a test, so a detail that still listened would react to the updates
  // of later tests.
  onTestFinished(detail.stop);
  return { ...detail, calls, isCurrent, tellFailure };
}

test('one command runs at a time, and a new command clears the last failure', async () => {
  const { calls, ...detail } = openPage();
  calls.rename.mockRejectedValueOnce(new Error('{"error":"Too long"}'));
  // `rename` sets `pending` before it waits for anything, so `remove`, called right after it,
  // returns false without reaching the host. The first false stands for a rejected request, the
  // second for a command that never ran.
  expect(await Promise.all([detail.rename(' Loft '), detail.remove()])).toEqual([false, false]);
  expect(detail.getState().failure).toEqual({ key: 'rename_failed', text: 'Too long' });
  expect(calls.rename.mock.calls).toEqual([['m1', 'Loft']]);
  expect(calls.remove).not.toHaveBeenCalled();

  expect(await detail.setAutoUpgrade(false)).toBe(true);
  expect(detail.getState()).toMatchObject({ pending: false, failure: null });
});

test('the dialog about pausing closes if the service reports the pause although the request seemed to fail', async () => {
  const detail = openPage();
  detail.open('pause');
  expect(await detail.pause()).toBe(false);
  // `failure: {}` matches any failure object but not null, so this checks that there is a failure,
  // whatever its key.
  expect(detail.getState()).toMatchObject({ dialog: 'pause', failure: {} });
  const remoteAccessDisabledAt = '2026-05-01T10:00:00.000Z';
  // The detail hears of this through its subscription, which runs during the update, so nothing
  // has to be awaited before the next check.
  useMachinesStore.getState().updateMachineStatus('m1', false, { remoteAccessDisabledAt });
  expect(detail.getState()).toMatchObject({ dialog: null, failure: null });
});

test.each(['remove', 'rename'] as const)(
  'a command closes its own dialog, and not the dialog "%s" that was opened meanwhile; nor does its failure appear there',
  async (dialog) => {
    const { calls, tellFailure, ...detail } = openPage();
    detail.open('rename');
    await detail.rename('Loft');
    expect(detail.getState().dialog).toBeNull();
    detail.open('rename');
    // The detail counts openings and closings. The first rename took the count to 2 and this
    // dialog made it 3, which the command remembers. `close` and `open` raise it to 5, so the
    // finished command leaves the new dialog alone, even if it is of the same kind.
    const renaming = detail.rename('Attic');
    detail.close();
    detail.open(dialog);
    await renaming;
    expect(detail.getState().dialog).toBe(dialog);

    calls.rename.mockRejectedValueOnce(new Error('late'));
    detail.open('rename');
    const failing = detail.rename('Cellar');
    detail.close();
    detail.open(dialog);
    await failing;
    expect(detail.getState()).toMatchObject({ dialog, failure: null });
    expect(tellFailure).toHaveBeenCalledOnce();
  },
);

// Closing the page leaves the account in place, so the failure still goes to `tellFailure`. After
// a change of account it is dropped in both places.
test.each([
  ['page has closed', 1],
  ['account has changed', 0],
])(
  'a command that fails after the %s shows no failure on the page, and tells it %i times',
  async (event, times) => {
    const { calls, isCurrent, tellFailure, ...detail } = openPage();
    calls.remove.mockRejectedValue(new Error('late'));
    const removed = detail.remove();
    if (event === 'page has closed') detail.stop();
    else isCurrent.mockReturnValue(false);
    expect(await removed).toBe(false);
    expect(detail.getState()).toMatchObject({ pending: false, failure: null });
    expect(tellFailure).toHaveBeenCalledTimes(times);
  },
);

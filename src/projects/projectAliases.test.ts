/*
 * Checks how a folder written with "~" is resolved through its machine, and how a project recorded
 * that way gives way in lists to its twin with the absolute path. The first two tests call the
 * resolver directly. The others run two watchers over filled stores and count the projects that
 * the projection leaves. A search that a store change starts ends asynchronously, so these tests
 * let it settle before they count.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { useMachinesStore } from '@/model/stores/machinesStore';
import {
  findProjectAliasesBy,
  projectAliasProjection,
  watchProjectAliases,
} from './projectAliases';
import { resolveProjectDirectory } from './projectDirectory';
import { getProjectPrefsSnapshot, isProjectPinned, setProjectPinned } from './projectPrefs';
import { aMachine, aProject, fillStores, listing, signInAs } from './testing/accountFixtures';

/**
 * Runs the pending promise callbacks without moving the clock forward. It needs fake timers to be
 * active.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const refusal = (error: string) => ({ ok: false, error }) as RelayResponseFrame;

test.each([
  [' ~ ', listing('/home/u'), '/home/u'],
  ['~\\code', listing('C:\\Users\\林\\code'), 'C:\\Users\\林\\code'],
  ['~/', listing('\\\\server\\home'), '\\\\server\\home'],
  ['~', listing('home/u'), 'Machine returned an invalid project directory'],
  ['~', listing(7), 'Machine returned an invalid project directory'],
  ['~', refusal('no such folder'), 'no such folder'],
  ['~', refusal(''), 'Unable to resolve project directory'],
])(
  '%j answered with %j gives %s, and the machine is observed no longer',
  async (typed, answer, outcome) => {
    const runtime = fillStores({});
    runtime.requestMachine.mockResolvedValue(answer);
    const resolving = resolveProjectDirectory('X', typed, runtime);
    // A rejection is turned into its message, so one column of the table can hold either a path or
    // an error text.
    expect(await resolving.catch(({ message }) => message)).toBe(outcome);
    await settle();
    expect(runtime.unobserveMachine).toHaveBeenCalledOnce();
  },
);

test('another user’s home is no alias; a failed observation of a machine is not ended', async () => {
  const runtime = fillStores({});
  runtime.observeMachine.mockResolvedValue(false);
  // "~code" is returned, trimmed, before any machine is observed. Only the "~" below gets as far
  // as the observation, which fails before a request is made.
  expect(await resolveProjectDirectory('X', ' ~code ', runtime)).toBe('~code');
  await expect(resolveProjectDirectory('X', '~', runtime)).rejects.toThrow('Unable to connect');
  await settle();
  expect(runtime.requestMachine).not.toHaveBeenCalled();
  expect(runtime.unobserveMachine).not.toHaveBeenCalled();
});

/**
 * Two screens that list a project "~/src" and its twin, the same folder with its absolute path. Each test
 * uses another machine id.
 */
function listTwins(machineId: string, { online = true } = {}) {
  const projects = [aProject(machineId, '~/src'), aProject(machineId, '/home/me/src')];
  const runtime = fillStores({ machines: [aMachine(machineId, { online })], projects });
  setProjectPinned(`${machineId}:~/src`, true);
  onTestFinished(watchProjectAliases(runtime));
  // Both watchers react to the same changes, so the single request expected below shows that they
  // share one search for an alias.
  onTestFinished(watchProjectAliases(runtime));
  const shown = (accountId = 'me', listed = projects) =>
    projectAliasProjection(listed, accountId, getProjectPrefsSnapshot()).length;
  return { runtime, projects, shown };
}

test('after one request an alias is hidden, and its twin takes over the pin', async () => {
  const { runtime, projects, shown } = listTwins('A', { online: false });
  await settle();
  expect(shown()).toBe(2);
  useMachinesStore.getState().updateMachineStatus('A', true);
  await settle();
  expect(runtime.requestMachine).toHaveBeenCalledOnce();
  expect(isProjectPinned('A:/home/me/src')).toBe(true);
  // The alias is hidden only for the account that resolved it, and only if the list has the twin
  // too: 1 of 2 for "me", both for another account, and the alias alone when it is the whole list.
  expect([shown(), shown('somebody else'), shown('me', projects.slice(0, 1))]).toEqual([1, 2, 1]);
});

test('a failed search is repeated when the relay is back, and a twin that was unpinned stays unpinned', async () => {
  const { runtime, shown } = listTwins('B');
  // Unpinning leaves an entry whose `pinnedAt` is null. The pin is copied only to a project
  // without an entry, so this one keeps its state.
  setProjectPinned('B:/home/me/src', false);
  // The search has already begun in `listTwins`, but it awaits the observation before its request,
  // so this rejection still comes in time.
  runtime.requestMachine.mockRejectedValueOnce(new Error('Machine is offline'));
  await settle();
  expect(shown()).toBe(2);
  runtime.setRelayPhase('connected');
  await settle();
  expect(shown()).toBe(1);
  expect(isProjectPinned('B:/home/me/src')).toBe(false);
});

test('an answer that arrives after the sign-out is not stored', async () => {
  const { shown } = listTwins('C');
  // The search compares the signed-in account with its own after the path has arrived, and then
  // drops the result.
  signInAs('');
  await settle();
  expect(shown()).toBe(2);
});

test('on the desktop the bridge returns the twins, and the window asks no machine', async () => {
  const { runtime, projects, shown } = listTwins('D', { online: false });
  const [alias, twin] = projects.map(({ id, workDir }) => ({ id, workDir }));
  const answerWith = (change: object) => ({
    machineId: 'D',
    aliasId: alias?.id ?? '',
    aliasWorkDir: alias?.workDir ?? '',
    projectId: twin?.id ?? '',
    workDir: twin?.workDir ?? '',
    ...change,
  });
  const ask = vi.fn(async () => [answerWith({})]);
  ask.mockRejectedValueOnce(new Error('The bridge is busy'));
  ask.mockResolvedValueOnce([answerWith({ workDir: '/elsewhere' })]);
  // This stays set for the whole module, so a test placed after this one would ask the bridge too.
  findProjectAliasesBy(ask);
  const { updateMachineStatus } = useMachinesStore.getState();
  const counts = [];
  // Going online starts a search and going offline starts none. The three searches meet the error,
  // then a folder that no project has, then the right twin, so the count falls to 1 only in the
  // last round.
  for (const online of [true, false, true, false, true]) {
    updateMachineStatus('D', online);
    await settle();
    counts.push(shown());
  }
  expect(counts).toEqual([2, 2, 2, 2, 1]);
  expect(runtime.requestMachine).not.toHaveBeenCalled();
});

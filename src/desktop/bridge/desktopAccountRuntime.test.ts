/*
 * Runs the account runtime with its real projection against a scripted host and checks what
 * reaches the stores, the runtime state and the host's commands. Snapshot requests and commands
 * wait in one shared queue, so a test has to answer them in the order in which the runtime sends
 * them. Events bypass that queue and reach the runtime synchronously. `start` leaves the first
 * snapshot request open, while `started` answers it with revision 6, after which an event needs a
 * higher revision to count. The stores outlive a test and are therefore reset before the next one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createDesktopAccountProjection } from '@/desktop/bridge/accountProjection';
import { DesktopAccountRuntime } from '@/desktop/bridge/desktopAccountRuntime';
import { allListsAre, answerOf } from '@/model/account/listAnswers';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import { DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT } from '@/model/relay/relayConnectivity';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { subscribeSessionChanges } from '@/model/session/sessionChanges';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import type {
  DesktopBridgeResult,
  DesktopSyncCommand,
  DesktopSyncFacet,
} from '@/platform/desktopHost/bridge';

const connected: RelayConnectivitySnapshot = {
  ...DEFAULT_RELAY_CONNECTIVITY_SNAPSHOT,
  phase: 'connected',
};
/**
 * The phase here has to agree with the phase of the connection, or the snapshot is refused.
 * Without `lists`, `remoteResolved` speaks for every list.
 */
const ready = { phase: 'ready', remoteResolved: true, connectivity: connected };

const session = (id: string, title = id) => ({
  id,
  title,
  machineId: 'm1',
  userId: 'u1',
  workDir: '/w',
  createdAt: '2026-01-01T00:00:00.000Z',
  lastActivityAt: '2026-01-01T00:00:00.000Z',
  bodyRevision: 1,
  localReady: true,
  visibleMessageCount: 1,
  lastUserMessageAt: '2026-01-01T00:00:00.000Z',
});

/**
 * `change` replaces whole top-level fields, so a test that alters one part of the status must pass
 * a complete status.
 */
const snapshot = (change: object = {}) => ({
  revision: 6,
  accountId: 'u1',
  status: ready,
  sessions: [session('s1')],
  machines: [],
  projects: [],
  ...change,
});

/** A host whose requests wait until the test answers them with `answer`. */
function scriptedHost() {
  const listeners = new Set<(event: unknown) => void>();
  // First in, first out: `answer` settles the oldest open request, whether it came from `getState`
  // or from `command`.
  const answers: ((result: DesktopBridgeResult) => void)[] = [];
  const later = () => new Promise<DesktopBridgeResult>((resolve) => answers.push(resolve));
  const sync = {
    getState: vi.fn(later),
    command: vi.fn((_: DesktopSyncCommand) => later()),
    subscribe: (listener) => {
      listeners.add(listener);
      // Removing the listener makes `listeners.size` show whether the runtime is still subscribed.
      return () => void listeners.delete(listener);
    },
  } satisfies DesktopSyncFacet;
  return {
    sync,
    listeners,
    emit(revision: number, type: string, value: unknown, accountId: string | null = 'u1') {
      for (const listener of listeners) listener({ revision, accountId, type, value });
    },
    async answer(result: DesktopBridgeResult) {
      answers.shift()?.(result);
      // The timer fires after the pending promise callbacks, so the runtime has processed the
      // answer, and sent any request that follows from it, before the test goes on.
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

const titles = () => useSessionsStore.getState().sessions.map(({ title }) => title);

/**
 * The account is passed as an object because the runtime asks for the id anew at each check. A
 * test switches accounts by changing `signedIn.id`.
 */
function start(signedIn = { id: 'u1' }) {
  const host = scriptedHost();
  const projection = createDesktopAccountProjection();
  const runtime = new DesktopAccountRuntime(host.sync, projection, () => signedIn.id);
  // `retain` subscribes and requests the snapshot before it returns, so events can be emitted at
  // once.
  return { host, runtime, release: runtime.retain() };
}

async function started(signedIn = { id: 'u1' }) {
  const all = start(signedIn);
  await all.host.answer({ ok: true, value: snapshot() });
  return all;
}

beforeEach(() => {
  useSessionsStore.setState(useSessionsStore.getInitialState());
  useMachinesStore.setState(useMachinesStore.getInitialState());
});

test('events that arrive before the snapshot are applied after it, unless they are older than the snapshot', async () => {
  const { host, runtime } = start();
  host.emit(7, 'session-upsert', session('s1', 'seven'));
  host.emit(5, 'session-upsert', session('s1', 'five'));
  host.emit(9, 'session-upsert', session('s2', 'nine'));
  // Nothing is shown yet, because events are buffered during the bootstrap.
  expect(titles()).toEqual([]);

  await host.answer({ ok: true, value: snapshot() });
  // The buffer is sorted to 5, 7, 9. Revision 5 is not above the snapshot's 6 and is dropped, 7
  // renames s1, and 9 adds s2.
  expect(titles().sort()).toEqual(['nine', 'seven']);
  expect(runtime.getState()).toMatchObject({ revision: 9, accountId: 'u1', bootstrapped: true });

  // An equal revision counts as already applied: 9 is not above 9.
  host.emit(9, 'session-upsert', session('s2', 'late'));
  expect(titles()).not.toContain('late');
});

test('a batch with an unreadable session is ignored; a valid one is published with each session’s old version', async () => {
  const { host } = await started();
  const changes: [string | undefined, string][] = [];
  const end = subscribeSessionChanges(({ previous, session: { title } }) =>
    changes.push([previous?.title, title]),
  );
  // The second entry lacks nearly all fields. The readable s1 beside it must not be applied
  // either, so its title stays.
  host.emit(7, 'session-batch', [session('s1', 'new'), { id: 's2' }]);
  expect(titles()).toEqual(['s1']);
  host.emit(8, 'session-batch', [session('s1', 'new'), session('s2')]);
  end();
  expect(changes).toEqual([
    ['s1', 'new'],
    [undefined, 's2'],
  ]);
});

test('a machine can speak neither of rooms nor of other machines, but the service can', async () => {
  const { host } = await started();
  const rooms: unknown[] = [];
  onTestFinished(subscribeRoomEvents(({ event }) => rooms.push(event)));
  // The outer `machineId` names the sender, while the payload may name another machine, as in the
  // first call below.
  const tell = (revision: number, machineId: string, event: string, payload: object) =>
    host.emit(revision, 'relay-event', { machineId, event: { type: 'event', event, payload } });
  const upgrade = { machineId: 'm1', state: 'installing' };
  const room = { event: 'room.updated', roomId: 'r' };
  tell(7, 'm2', 'upgrade', upgrade);
  tell(8, 'm2', 'room.updated', room);
  expect([useMachinesStore.getState().upgradeStates, rooms]).toEqual([{}, []]);
  tell(9, 'm1', 'upgrade', upgrade);
  tell(10, '', 'room.updated', room);
  expect(useMachinesStore.getState().upgradeStates).toHaveProperty('m1');
  expect(rooms).toEqual(['room.updated']);
});

test.each([
  [
    'a phase that contradicts its connection',
    { phase: 'ready', connectivity: { phase: 'recovering' } },
  ],
  ['an unknown field of the connection', { phase: 'ready', connectivity: { extra: 1 } }],
  ['a fractional count', { phase: 'ready', connectivity: { retryAttempt: 1.5 } }],
])('a snapshot with %s is refused, and the next start asks again', async (_, wrong) => {
  const { host, runtime } = start();
  // Merged here because `wrong.connectivity` is just a fragment. It has to come last in the status
  // below, or the fragment would replace the whole connection.
  const connectivity = { ...connected, ...wrong.connectivity };
  await host.answer({
    ok: true,
    value: snapshot({ status: { ...ready, ...wrong, connectivity } }),
  });
  expect(runtime.getState()).toMatchObject({
    bootstrapped: false,
    error: { code: 'INVALID_OUTPUT', retryable: true },
  });
  expect([titles(), host.listeners.size]).toEqual([[], 0]);

  // A retry is already scheduled after the retryable failure. `start` cancels that timer and asks
  // at once.
  void runtime.start();
  await host.answer({ ok: true, value: snapshot() });
  expect(runtime.getState()).toMatchObject({ bootstrapped: true, error: null });
});

test('a session created for the previous account is not returned to the next', async () => {
  const { host, runtime } = await started();
  const payload = { machineId: 'm1', agentType: 'codex', workDir: '/w', sessionMode: 'standard' };
  const made = runtime.createSession(payload as never);
  // The window still belongs to u1, so this event brings no data. It changes the account in the
  // state and the scope version, which `createSession` compares with the values from before its
  // request.
  host.emit(7, 'status', { ...ready, phase: 'connecting' }, 'u2');
  // Not awaited, so that the expectation below is attached before the promise rejects.
  void host.answer({ ok: true, value: { session: session('s9') } });
  await expect(made).rejects.toMatchObject({ code: 'ACCOUNT_CHANGED' });
});

test('while the host keeps the previous account, none of its data is shown and requests wait', async () => {
  const signedIn = { id: 'u1' };
  const { host, runtime } = await started(signedIn);
  // With the store emptied, any title that appears later must have come from the host.
  useSessionsStore.setState({ sessions: [] });
  signedIn.id = 'u2';
  void runtime.start();
  await host.answer({ ok: true, value: snapshot() });
  // Although 7 is a new revision, the event belongs to u1 while the window is signed in as u2, so
  // it is ignored.
  host.emit(7, 'session-upsert', session('s1', 'renamed'));
  const reading = runtime.markSessionRead('s2');
  expect([titles(), host.sync.command.mock.calls]).toEqual([[], []]);
  expect(runtime.getState()).toMatchObject({ bootstrapped: false, status: null });

  // This event is not applied itself. It shows that the host now has u2, which makes the runtime
  // request a new snapshot.
  host.emit(8, 'status', ready, 'u2');
  const value = snapshot({ revision: 8, accountId: 'u2', sessions: [session('s2')] });
  await host.answer({ ok: true, value });
  expect(titles()).toEqual(['s2']);
  // The waiting command was sent once the snapshot for u2 was applied, so it is now the oldest
  // open request.
  await host.answer({ ok: true, value: null });
  await reading;
});

test('requests wait while the host has not noticed the sign-in', async () => {
  const { host, runtime, release } = start();
  // The host's account is still unknown, which counts as another account than u1, so the command
  // is held back.
  const reading = runtime.markSessionRead('s1');
  const signedOut = { phase: 'signed-out', remoteResolved: false, connectivity: null };
  await host.answer({ ok: true, value: snapshot({ accountId: null, status: signedOut }) });
  expect(host.sync.command).not.toHaveBeenCalled();

  host.emit(7, 'status', ready);
  await host.answer({ ok: true, value: snapshot({ revision: 7 }) });
  await host.answer({ ok: true, value: null });
  await reading;
  expect(titles()).toEqual(['s1']);
  release();
});

test('if the host refuses a snapshot as retryable, it is requested again after growing pauses, until the last release', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { sync } = scriptedHost();
  const error = { code: 'BUSY', message: 'Starting', retryable: true };
  const getState = vi.fn(async () => ({ ok: false as const, error }));
  const host = { ...sync, getState };
  const runtime = new DesktopAccountRuntime(host, createDesktopAccountProjection(), () => 'u1');
  const release = runtime.retain();
  const asked = [];
  for (const pause of [0, 1000, 1000, 1000]) {
    await vi.advanceTimersByTimeAsync(pause);
    asked.push(getState.mock.calls.length);
    // The error stays visible during the pauses, since automatic retries, unlike `start`, don't
    // clear it first.
    expect(runtime.getState().error?.code).toBe('BUSY');
  }
  release();
  await vi.advanceTimersByTimeAsync(60_000);
  // Requests after 0, 1000, 2000 and 3000 ms number 1, 2, 2 and 3, so the second pause is longer
  // than 1000 ms. The release cancels the next timer, and the count stays 3.
  expect([...asked, getState.mock.calls.length]).toEqual([1, 2, 2, 3, 3]);
});

test('a snapshot that arrives after the last release is shown, and then the subscription ends', async () => {
  const { host, release } = start();
  release();
  // A second call has no effect. Otherwise the count of consumers would fall below zero.
  release();
  expect(host.listeners.size).toBe(1);
  await host.answer({ ok: true, value: snapshot() });
  expect([titles(), host.listeners.size]).toEqual([['s1'], 0]);
});

test('missing arguments are left out only at the end of the list', async () => {
  const { host, runtime } = await started();
  void runtime.requestMachineOperation('machine.fs.list', 'm1', {}, undefined, 5);
  void runtime.requestMachineOperation('machine.fs.list', 'm1', {});
  void runtime.markSessionRead('s1', undefined, { bodyRevision: 2 } as never);
  // A response timeout without a connect timeout gets 10,000 ms in the third position, so that 5
  // keeps the fourth. With neither, both are cut off. The `undefined` before the watermark stays,
  // because it holds a position.
  expect(host.sync.command.mock.calls.map(([{ args }]) => args)).toEqual([
    ['m1', {}, 10_000, 5],
    ['m1', {}],
    ['s1', undefined, { bodyRevision: 2 }],
  ]);
});

test.each([
  [
    'a machine',
    (runtime: DesktopAccountRuntime) =>
      runtime.requestMachineOperation('machine.fs.list', 'm1', {}),
  ],
  ['a page of sessions', (runtime: DesktopAccountRuntime) => runtime.loadProjectSessions('p1')],
])('an unreadable answer for %s is a failure', async (_, ask) => {
  const { host, runtime } = await started();
  const asked = ask(runtime);
  // The expectation is attached before the answer, so the rejection never goes unhandled.
  const isRefused = expect(asked).rejects.toThrow(/^invalid_/);
  await host.answer({ ok: true, value: null });
  await isRefused;
});

test('a shell reports the state of each list; an older shell reports one state, which counts for all lists', async () => {
  const { host } = await started();
  expect(answerOf(['machines', 'projects', 'agents'])).toBe('answered');
  const lists = { ...allListsAre('answered'), projects: 'failed' };
  host.emit(7, 'status', { ...ready, lists });
  expect([answerOf(['projects']), answerOf(['machines'])]).toEqual(['failed', 'answered']);
  // Without `lists`, the single state replaces the earlier ones, so projects change from failed to
  // awaited.
  host.emit(8, 'status', { ...ready, remoteResolved: false });
  expect(answerOf(['projects'])).toBe('awaited');
});

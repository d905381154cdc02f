/*
 * Drives the agent panel through a simulated phone, service and machine, and checks loading, the
 * work mode, stop, restart and removal. `open` builds that world, loads the panel once and empties
 * the request log, so a test sees only the requests that its own steps cause. A test then scripts
 * coming answers by request name through `control`, acts through `panel.mode.choose` or
 * `panel.actions.request`, and compares the requests sent, the calls of the screen's mocks and the
 * panel's state. Time moves when a test calls `phone.pass`, so waiting for a slow action without
 * it can hang. The last tests call the pure snapshot functions on a hand-made snapshot instead.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { anAgent, started } from '@/agents/testing/agentFixtures';
import type { Session } from '@/model/session/session';
import { aSession } from '@/projects/testing/accountFixtures';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';
import { HOME } from '../../../../local-service/server';
import { shownMode } from './modeChange';
import { mayManageRoomAgent, type RoomAgentSnapshot, roomAgentRuntime } from './roomAgentSnapshot';

/**
 * The star spans several path segments: the account test below writes the same call as
 * `/rooms/room/members/{member}/agent-mode`.
 */
const PATCH = 'PATCH /rooms/*/agent-mode';
const RESTART = 'room.agent.restart-managed';
/**
 * Title and message of the alert that `restart` shows for an error other than `UNKNOWN_RESULT`.
 */
const RESTART_FAILED = ['session_restart_failed', 'session_restart_failed_message'];

/** With `follows: false`, the panel receives no events. */
async function open({ follows = true } = {}) {
  const world = await roomWorld({ inRoom: ['a'] });
  const { models, ports, phone, control } = world;
  const screen = {
    confirm: vi.fn(async () => true),
    alert: vi.fn(),
    onBusy: vi.fn(),
    onUpdated: vi.fn(),
    onRestarted: vi.fn(),
  };
  const target = { roomId: ROOM, agentIdentityId: 'a' };
  const panel = started(models.createParticipation(ports, target, screen));
  // `focus` starts at once and returns the function that ends it, which runs when the test is
  // over.
  if (follows) onTestFinished(panel.focus());
  await panel.refresh();
  // Drops the requests of the first load. Without this, checks for an empty or exact list of
  // requests could count them.
  control.clearRequests();
  // Reads the state at each call. The cast hides `null`, so a test that expects an empty panel has
  // to read `panel.getState().data` itself.
  const data = () => panel.getState().data as RoomAgentSnapshot;
  // Stays the id from the opening. After a restart it names the old session, while
  // `data().session.id` names the new one.
  const { id: sessionId } = data().session;
  return {
    ...world,
    screen,
    panel,
    data,
    sessionId,
    // Joins both stores as the screen would: a mode saved here wins over the loaded one.
    mode: () => shownMode(data(), panel.mode.getState()),
    /** Starts a run after the panel has loaded its data. */
    async beginRun(runId = 'run') {
      // The lists show a session only when it has messages.
      phone.app.useSessionsStore.getState().upsertSession(data().session);
      // The activity must be recent to count as live. Tests of a silent run let 400 seconds pass
      // after this moment.
      const updatedAt = new Date().toISOString();
      control.setActivity(sessionId, { runId, runPhase: 'tool_running', updatedAt });
      await phone.idle();
    },
  };
}

describe('loading', () => {
  test('a failed load keeps the agent but locks it; a load without the agent removes it', async () => {
    const { panel, control, phone, screen } = await open();
    // Refuses just one load, the one that the next line starts.
    control.next('GET /agents/a', { type: 'refuse', status: 500 });
    await panel.refresh();
    expect(panel.getState()).toMatchObject({ failed: true, data: { agent: { id: 'a' } } });
    // `canManage` passes the `failed` flag on, so `request` returns before it asks and `choose`
    // returns before it reports busy.
    await panel.actions.request('remove');
    await panel.mode.choose('paused');
    expect(screen.confirm).not.toHaveBeenCalled();
    expect(screen.onBusy).not.toHaveBeenCalled();

    // No refresh is called here: the panel follows the room's events and loads by itself. `failed`
    // stays true, but now without data.
    control.removeRoomMember(ROOM, 'a');
    await phone.pass(1000);
    expect(panel.getState()).toEqual({ failed: true, data: null });
  });

  test('a restart on another device shows the new session', async () => {
    const { control, phone, data } = await open();
    const sessionId = control.restartRoomAgent(ROOM, 'a');
    await phone.pass(1000);
    expect(data().session.id).toBe(sessionId);
  });
});

describe('the work mode', () => {
  test('is changed only once by two quick choices, and later shows the choice of another device', async () => {
    const { panel, mode, sent, screen, control, phone } = await open();
    // This is the mode already shown, so `choose` returns before it sets `pending` and sends
    // nothing.
    await panel.mode.choose('auto_follow');
    // The first call sets `pending` before its first wait. The second call therefore finds
    // `canManage` false and is dropped, not queued.
    await Promise.all([panel.mode.choose('paused'), panel.mode.choose('mention_only')]);
    expect(sent(PATCH)).toEqual([{ activationMode: 'paused' }]);
    expect(mode()).toBe('paused');
    expect(screen.onBusy.mock.calls).toEqual([[true], [false]]);
    expect(screen.onUpdated).toHaveBeenCalledOnce();

    // The applied "paused" must give way here. If it were kept after a load with a changed mode,
    // it would hide the other device's choice.
    control.setRoomAgentMode(ROOM, 'a', 'auto_follow');
    await phone.pass(1000);
    expect(mode()).toBe('auto_follow');
  });

  test('shows the saved mode even if the next load fails', async () => {
    const { panel, mode, control } = await open({ follows: false });
    // Hits the load that follows the save. The loaded data still says "auto_follow", so "paused"
    // can come only from `applied`.
    control.next('GET /agents/a', { type: 'refuse', status: 500 });
    await panel.mode.choose('paused');
    expect(mode()).toBe('paused');
  });

  // The panel still believes in "auto_follow". If the service has "mention_only", that is neither
  // the original nor the desired mode, so the change is a conflict. If it already has "paused",
  // the wish is fulfilled and there is nothing to send or report.
  test.each([
    ['mention_only', 'agent_mode_conflict'],
    ['paused', null],
  ] as const)('set to %s on another device is not overwritten: %s', async (elsewhere, failure) => {
    const { panel, mode, sent, control } = await open({ follows: false });
    control.setRoomAgentMode(ROOM, 'a', elsewhere);
    await panel.mode.choose('paused');
    expect(sent(PATCH)).toEqual([]);
    expect(panel.mode.getState()).toMatchObject({ failure, pending: null });
    // A conflict clears `applied` and makes `choose` load again, which brings in the other
    // device's mode even without events.
    expect(mode()).toBe(elsewhere);
  });

  test('shows no error any more when a change that seemed to have failed is saved late', async () => {
    const { panel, mode, control, phone } = await open();
    phone.disturb = ({ name }) => (name.startsWith('PATCH') ? 'drop' : 'pass');
    const choosing = panel.mode.choose('paused');
    // Gives the dropped request time to fail. `choosing` is awaited only afterwards, because it
    // cannot settle while the clock stands still.
    await phone.pass(16_000);
    await choosing;
    const failure = 'spaces_agent_mode_update_failed';
    // A changed mode that is not the chosen one leaves the error in place: "paused" has still not
    // been saved.
    control.setRoomAgentMode(ROOM, 'a', 'mention_only');
    await phone.pass(1000);
    expect([mode(), panel.mode.getState().failure]).toEqual(['mention_only', failure]);
    // Plays the late save. The loaded mode now equals `chosen`, so `follow` removes the failure.
    control.setRoomAgentMode(ROOM, 'a', 'paused');
    await phone.pass(1000);
    expect([mode(), panel.mode.getState().failure]).toEqual(['paused', null]);
  });

  test('is told if it was not saved after the panel has closed', async () => {
    const { panel, screen, control } = await open();
    // A refusal with 409 gives the general failure text. The conflict text needs an error whose
    // message is `MODE_CONFLICT`.
    control.next(PATCH, { type: 'refuse', status: 409 });
    const choosing = panel.mode.choose('paused');
    // The change is already under way and is not cancelled. `isCurrent` is now false, so the
    // failure goes to an alert and not into the panel's state.
    panel.stop();
    await choosing;
    const failure = 'spaces_agent_mode_update_failed';
    expect(screen.alert.mock.calls).toEqual([['agent_mode_label', failure]]);
  });

  test('of an agent that another device has restarted is not changed', async () => {
    const { panel, mode, sent, control } = await open({ follows: false });
    // Without events the panel keeps the old session id and passes it to the save, which is
    // rejected before the PATCH. This is not a conflict, so `commit` asks for no new load and the
    // old data stays.
    control.restartRoomAgent(ROOM, 'a');
    await panel.mode.choose('paused');
    expect(sent(PATCH)).toEqual([]);
    expect(panel.mode.getState().failure).toBe('spaces_agent_mode_update_failed');
    expect(mode()).toBe('auto_follow');
  });
});

describe('a restart', () => {
  test('binds the new session, and deletes the old one without a clean-up on the machine', async () => {
    const { panel, data, sessionId, sent, sessionsOf, bindingOf, screen } = await open();
    // `isAsking` is set before the first wait, so the second request returns without opening
    // another question.
    await Promise.all([panel.actions.request('restart'), panel.actions.request('restart')]);
    const { id } = data().session;
    expect(id).not.toBe(sessionId);
    // Compares the bound id and the whole list of sessions at once: the new session is bound, and
    // it is the only one left.
    expect([bindingOf('a')?.kivoSessionId, ...sessionsOf('a')]).toEqual([id, id]);
    expect(sent(`DELETE /sessions/${sessionId}`)).toEqual([{ nativeCleanupPolicy: 'none' }]);
    // The array also checks the count: the two requests led to one restart call.
    expect(sent(RESTART)).toMatchObject([
      { assignmentIntentId: expect.stringMatching(/^room:a:restart:\d+:/) },
    ]);
    expect(screen.alert).not.toHaveBeenCalled();
  });

  // A refusal leaves the old session bound and the new one deleted. A lost answer still counts as
  // success, because the binding has changed. After a hanging request the old session stays bound
  // and the new one is kept too, which makes 2.
  test.each([
    ['refuse', { bound: 'old', sessions: 1, alerts: [RESTART_FAILED] }],
    ['loseAnswer', { bound: 'new', sessions: 1, alerts: [] }],
    ['hang', { bound: 'old', sessions: 2, alerts: [RESTART_FAILED] }],
  ] as const)(
    'whose request ends with "%s" never leaves the agent without a session',
    async (type, expected) => {
      const { panel, control, phone, sessionId, sessionsOf, bindingOf, screen } = await open();
      control.next(RESTART, { type });
      const restarting = panel.actions.request('restart');
      await phone.pass(121_000);
      await restarting;
      const bound = bindingOf('a')?.kivoSessionId;
      // The rule behind all three rows: the bound session must still exist, whatever was deleted.
      expect(sessionsOf('a')).toContain(bound);
      expect({
        bound: bound === sessionId ? 'old' : 'new',
        sessions: sessionsOf('a').length,
        alerts: screen.alert.mock.calls,
      }).toEqual(expected);
      // If `busy` stayed set, `canManage` would stay false and the panel would refuse each further
      // change.
      expect(panel.actions.getState().busy).toBeNull();
    },
  );

  test('is over as soon as the room shows the new session', async () => {
    const { panel, control, sessionId, bindingOf, screen } = await open();
    control.next(RESTART, { type: 'loseAnswer' });
    // The clock does not run. If the restart waited for the lost answer, this call would never end.
    await panel.actions.request('restart');
    expect(bindingOf('a')?.kivoSessionId).not.toBe(sessionId);
    expect(screen.onRestarted).toHaveBeenCalledOnce();
    expect([panel.actions.getState().busy, screen.alert.mock.calls]).toEqual([null, []]);
  });

  test('with an unknown outcome is not reported as failed, and the new session shows once the phone is online', async () => {
    const { panel, control, phone, sessionId, bindingOf, data, screen } = await open();
    control.next(RESTART, { type: 'loseAnswer' });
    // Lets the restart through but drops the other `room.` calls, so the phone cannot learn from
    // them how it ended.
    phone.disturb = ({ name }) => (name.startsWith('room.') && name !== RESTART ? 'drop' : 'pass');
    const restarting = panel.actions.request('restart');
    // The restart must have gone out before the phone goes offline. Otherwise the outcome would be
    // a plain failure, as in the offline test further down.
    await phone.idle();
    phone.setOnline(false);
    await phone.pass(160_000);
    await restarting;
    expect(screen.alert.mock.calls).toEqual([['session_restart', 'session_restart_unknown']]);
    // Nothing calls `refresh` from here on. The panel has to find the new session by itself.
    phone.setOnline(true);
    await phone.pass(60_000);
    expect(data().session.id).not.toBe(sessionId);
    expect(data().session.id).toBe(bindingOf('a')?.kivoSessionId);
  });

  test('whose request could not be sent deletes its new session', async () => {
    const { panel, ports, control, sessionId, sessionsOf, screen } = await open();
    // Taken before the spy replaces it. Otherwise the mock would call itself without end.
    const { persistSession } = ports.runtime;
    vi.spyOn(ports.runtime, 'persistSession').mockImplementation(async (session) => {
      await persistSession(session);
      control.closeSockets(4003);
      // Holds the restart until the connection is blocked. By then the new session is stored but
      // the request to bind it has not been sent, so a session without use would remain if it were
      // not deleted.
      await vi.waitFor(() =>
        expect(ports.runtime.getConnectivitySnapshot()?.phase).toBe('blocked'),
      );
    });
    await panel.actions.request('restart');
    expect(sessionsOf('a')).toEqual([sessionId]);
    expect(screen.alert.mock.calls).toEqual([RESTART_FAILED]);
  });

  test('whose device goes offline before the machine has got the request changes nothing', async () => {
    const { panel, ports, phone, sessionId, sessionsOf, screen } = await open();
    const { persistSession } = ports.runtime;
    vi.spyOn(ports.runtime, 'persistSession').mockImplementation(async (session) => {
      await persistSession(session);
      // Goes offline in the gap between storing the new session and asking the machine to bind it.
      phone.setOnline(false);
    });
    const restarting = panel.actions.request('restart');
    await phone.pass(200_000);
    await restarting;
    expect(screen.alert.mock.calls).toEqual([RESTART_FAILED]);
    // The count is checked only after some time online, since an offline phone cannot have the
    // stored session deleted at the service.
    phone.setOnline(true);
    await phone.pass(10_000);
    expect(sessionsOf('a')).toEqual([sessionId]);
  });

  test('right after the app has started does not treat the machine as offline', async () => {
    const { panel, phone, sessionId, data, screen } = await open();
    // An empty list makes the machine look unreachable. `request` must load the machines after the
    // "Yes" and before `restart` checks them.
    phone.app.useMachinesStore.setState({ machines: [] });
    await panel.actions.request('restart');
    expect(screen.alert.mock.calls).toEqual([]);
    expect(data().session.id).not.toBe(sessionId);
  });

  test('is refused while the agent works, even if its run began after loading', async () => {
    const { panel, screen, beginRun, sent } = await open();
    await beginRun();
    await panel.actions.request('restart');
    expect(screen.alert.mock.calls).toEqual([['session_restart', 'session_restart_running']]);
    // The check for a run comes before a new session is created, so there is nothing to undo.
    expect(sent('POST /agents/*')).toEqual([]);
  });

  test('is cancelled if the agent gets another session while the confirmation dialog is open', async () => {
    const { panel, screen, control, sent } = await open();
    // The refresh puts the new session into the loader before the answer counts. `request` then
    // compares the session ids from before and after the question and gives up.
    screen.confirm.mockImplementation(async () => {
      control.restartRoomAgent(ROOM, 'a');
      await panel.refresh();
      return true;
    });
    await panel.actions.request('restart');
    expect(sent('POST /agents/*')).toEqual([]);
  });
});

test.each([
  ['restart', RESTART],
  ['remove', 'DELETE /rooms/*/members/*'],
] as const)(
  'a confirmed "%s" also happens if the panel closes while the question is open',
  async (action, request) => {
    const { panel, screen, sent } = await open();
    screen.confirm.mockImplementation(async () => {
      // Makes `isCurrent` false but keeps the loaded data. `request` does not check `isCurrent`
      // before it acts, only before it touches the panel again, so `onRestarted` is not called.
      panel.stop();
      return true;
    });
    await panel.actions.request(action);
    expect(sent(request)).toHaveLength(1);
    expect(screen.alert).not.toHaveBeenCalled();
    expect(screen.onRestarted).not.toHaveBeenCalled();
  },
);

test.each(['stop', 'restart'] as const)(
  '%s sends nothing to an offline machine',
  async (action) => {
    const { panel, control, phone, screen, sent } = await open();
    control.setMachineOnline(HOME.machineId, false);
    await phone.pass(1000);
    await panel.actions.request(action);
    // No run was started, yet "stop" also reports the offline machine and not a missing run. Only
    // the title differs between the two actions.
    expect(screen.alert.mock.calls).toEqual([[expect.any(String), 'session_restart_offline']]);
    expect([...sent('POST /agents/*'), ...sent(RESTART), ...sent('chat.abort')]).toEqual([]);
  },
);

// Of three stops, the first finds no run and sends nothing, the second is refused, and the third
// succeeds silently. That makes two requests and two alerts.
test('only an agent that works can be stopped, and a refusal is shown', async () => {
  const { panel, control, screen, sent, beginRun, sessionId } = await open({ follows: false });
  await panel.actions.request('stop');
  await beginRun();
  control.next('chat.abort', { type: 'refuse' });
  await panel.actions.request('stop');
  await panel.actions.request('stop');
  expect(sent('chat.abort')).toMatchObject([{ sessionId }, { sessionId }]);
  expect(screen.alert.mock.calls.map(([, message]) => message)).toEqual([
    'agent_task_stop_not_running',
    'agent_task_stop_failed',
  ]);
});

test('"Yes" stops only the run that the person was asked about', async () => {
  const { panel, screen, sent, beginRun } = await open();
  await beginRun();
  // `request` notes the run id before it asks. The answer is for "run", but "next" is running by
  // then, so nothing is aborted.
  screen.confirm.mockImplementation(async () => {
    await beginRun('next');
    return true;
  });
  await panel.actions.request('stop');
  expect(screen.alert.mock.calls).toEqual([
    ['agent_task_stop_title', 'agent_task_stop_not_running'],
  ]);
  expect(sent('chat.abort')).toEqual([]);
});

test.each([
  [true, 1],
  [false, 0],
])(
  '"Yes" stops a run that is silent for long only if the machine says that the agent is busy: %s',
  async (busy, aborts) => {
    const { panel, phone, control, screen, sessionId, sent, beginRun } = await open();
    await beginRun();
    screen.confirm.mockImplementation(async () => {
      // After this silence the phone no longer counts the run as live, so the decision rests on
      // the machine's answer below.
      await phone.pass(400_000);
      return true;
    });
    control.next('chat.queue.get', {
      type: 'alter',
      answer: { queue: { sessionId, busy, pending: [] } },
    });
    await panel.actions.request('stop');
    expect(sent('chat.abort')).toHaveLength(aborts);
  },
);

test('a run that was silent for long still counts when the panel opens, and before a restart', async () => {
  const { panel, phone, control, screen, sessionId, beginRun } = await open();
  // Searches the sessions that the phone lists. This works only because `beginRun` has added the
  // session there.
  const isLive = () =>
    phone.listed.some((listed) => phone.app.getSessionLiveActivity(listed)?.runId === 'run');
  await beginRun();
  // Closed first, so that `panel.start` in the loop is what asks the machine.
  panel.stop();
  const queue = { sessionId, busy: true, pending: [] };
  // The 2 lets the answer serve two requests, one for each round of the loop.
  control.next('chat.queue.get', { type: 'alter', answer: { queue } }, 2);
  for (const act of [panel.start, () => void panel.actions.request('restart')]) {
    await phone.pass(400_000);
    // Proves that the run has faded again before each act. Otherwise the check after the act would
    // show nothing.
    expect(isLive()).toBe(false);
    act();
    await phone.idle();
    expect(isLive()).toBe(true);
  }
  expect(screen.alert.mock.calls).toEqual([['session_restart', 'session_restart_running']]);
});

test("a removal succeeds even if the service's event empties the panel before the answer arrives", async () => {
  const { panel, phone, screen, data, sessionId } = await open();
  const { db } = phone.app;
  await db.upsertAgent(HOME.userId, data().agent);
  // Makes sure that the entry exists, so that its absence at the end proves a deletion.
  expect(await db.getSessionSyncTarget(sessionId)).toBeTruthy();
  // The service carries out the removal but its answer waits. The event can thus empty the panel
  // while `remove` is still running.
  const release = phone.hold('answer', `DELETE /rooms/${ROOM}/members/${data().member.id}`);
  const removing = panel.actions.request('remove');
  await phone.pass(1000);
  expect(panel.getState().data).toBeNull();
  release();
  await removing;

  // `remove` works with the snapshot it was given and the panel was not stopped, so the empty
  // loader does not keep it from finishing.
  expect(panel.actions.getState().isRemoved).toBe(true);
  expect(screen.alert).not.toHaveBeenCalled();
  expect(await db.getSessionSyncTarget(sessionId)).toBeFalsy();
  expect((await db.getAgent(HOME.userId, 'a'))?.sessions).toEqual([]);
});

test.each([
  [null, []],
  ['chat.abort', ['ending_left_run']],
  ['POST /schedules', ['ending_left_schedules']],
])(
  'after a removal, the work that the question has named ends. If this fails (%s), the person reads what may still run: %j',
  async (refused, told) => {
    const { panel, phone, control, screen, sessionId, beginRun, bindingOf } = await open();
    await beginRun();
    // Of the three schedules, the active and the paused one count as open work and the ended one
    // does not, hence `schedules: 2` below.
    for (const state of ['active', 'paused', 'ended'] as const)
      control.addSchedule({ sessionId, prompt: 'Report', state });
    // Refuses up to ten times, so that the second schedule or a repeated call cannot succeed by
    // chance.
    if (refused) control.next(refused, { type: 'refuse', status: 500 }, 10);
    control.clearRequests();
    await panel.actions.request('remove');
    await phone.idle();

    expect(screen.confirm).toHaveBeenCalledWith(
      'remove',
      expect.objectContaining({ openWork: { isRunning: true, schedules: 2, workers: 0 } }),
    );
    expect(bindingOf('a')).toBeUndefined();
    const { stack } = phone.app.drawnDialogs.getState();
    expect(stack.map(({ message }) => message)).toEqual(told);
    // Cuts each name behind "DELETE" or "schedules" and keeps the first part, so ids do not
    // matter: "DELETE /rooms/…" becomes "DELETE", while "chat.abort" stays whole.
    const names = control.requests().map(({ name }) => name.split(/(?<=schedules)|(?<=DELETE)/)[0]);
    const changes = ['DELETE', 'chat.abort', 'POST /schedules'];
    // The removal comes first, then the abort, then one call for each open schedule. The list is
    // the same in all rows: a refused abort does not keep the schedules from being ended.
    expect(names.filter((name) => changes.includes(name ?? ''))).toEqual([
      ...changes,
      'POST /schedules',
    ]);
  },
);

test('a restart deletes the scheduled tasks of the old conversation only once the new one is bound', async () => {
  const { panel, control, screen, sessionId } = await open();
  const tasks = () => control.activeSchedules().length;
  control.addSchedule({ sessionId, prompt: 'Report' });
  // Refuses the first restart only. The schedule must survive it, because the old conversation
  // goes on.
  control.next(RESTART, { type: 'refuse' });
  await panel.actions.request('restart');
  expect(tasks()).toBe(1);
  await panel.actions.request('restart');
  expect(tasks()).toBe(0);
  expect(screen.confirm).toHaveBeenCalledWith(
    'restart',
    expect.objectContaining({ openWork: { isRunning: false, schedules: 1, workers: 0 } }),
  );
});

test('after a refused action the panel shows the current state of the room', async () => {
  const { panel, control, data } = await open({ follows: false });
  // The panel does not hear of this. It learns the new status from the load that `request` runs
  // even after a failure.
  control.changeRoom(ROOM, { status: 'archived' });
  await panel.actions.request('remove');
  expect(data().room.status).toBe('archived');
});

test.each([
  ['mode', 'PATCH /rooms/room/members/{member}/agent-mode'],
  ['restart', 'POST /agents/a/sessions'],
  ['remove', 'DELETE /rooms/room/members/{member}'],
] as const)('a late answer (%s) changes nothing for the next account', async (action, call) => {
  const { panel, phone, screen, data, switchAccountDuring, control } = await open();
  // The member's id is known only after opening, so it is filled into the path here. The account
  // changes while that call is under way.
  await switchAccountDuring(call.replace('{member}', data().member.id), () =>
    action === 'mode' ? panel.mode.choose('paused') : panel.actions.request(action),
  );
  expect(control.requests()).toEqual([]);
  expect(phone.listed).toEqual([]);
  expect([...screen.alert.mock.calls, ...screen.onUpdated.mock.calls]).toEqual([]);
  expect(panel.actions.getState().isRemoved).toBe(false);
  // `isCurrent` and `isSignedIn` are both false by now, so neither a result nor a failure is
  // written or shown.
  expect(panel.mode.getState()).toMatchObject({ applied: null, failure: null });
});

/**
 * By default "me" may manage this agent. `fields` replaces whole objects and does not merge them,
 * so a row must give each property that its check reads.
 */
const snapshot = (session: Partial<Session>, fields: object = {}) =>
  ({
    room: { status: 'active' },
    member: { ownerUserId: 'me' },
    binding: { status: 'paused' },
    agent: anAgent('a', { modelId: 'large' }),
    session: aSession('s', session),
    ...fields,
  }) as RoomAgentSnapshot;

// An explicit `canManage` on the session decides over its `userId`: "other" alone is refused, but
// "other" with `canManage: true` is allowed.
test.each([
  [{}, {}, true],
  [{ canManage: false }, {}, false],
  [{ userId: 'other' }, {}, false],
  [{ userId: 'other', canManage: true }, {}, true],
  [{}, { member: { ownerUserId: 'other' } }, false],
  [{}, { room: { status: 'archived' } }, false],
  [{}, { binding: { status: 'detached' } }, false],
])('with the session %j and %j the agent may be managed: %s', (session, fields, may) => {
  // The `false` is the loader's `failed` flag, so a refusal here comes from the snapshot.
  expect(mayManageRoomAgent(snapshot(session, fields), false, 'me')).toBe(may);
});

// The agent's model is "large". A session with "small" differs, unless its `modelSource` is
// "agent": then `agentDefaultModelId` counts, and "large" equals "large".
test.each<[Partial<Session>, boolean]>([
  [{}, false],
  [{ modelId: 'small' }, true],
  [{ modelSource: 'agent', modelId: 'small', agentDefaultModelId: 'large' }, false],
  [{ sessionMode: 'manager' }, true],
  [{ agentType: 'claude' }, true],
  [{ workDir: '/other' }, true],
  [{ machineId: 'Y' }, true],
])("a session with %j differs from the agent's settings: %s", (session, different) => {
  expect(roomAgentRuntime(snapshot(session)).different).toBe(different);
});

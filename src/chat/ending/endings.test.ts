import fc from 'fast-check';
import { expect, onTestFinished, test, vi } from 'vitest';
import { started } from '@/agents/testing/agentFixtures';
import type { Schedule } from '@/model/session/schedule';
import { waitsForPerson } from '@/model/session/session';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import { badNetwork, choose } from '@/sync/testing/seededRun';
import { endOpenWork, readOpenWork } from './conversationEnd';

const numRuns = Number(process.env.RUNS ?? 8);
const AGENTS = ['a', 'b'];
const FAULTS = [
  { type: 'refuse', status: 500 },
  { type: 'refuse', status: 409 },
  { type: 'loseAnswer' },
] as const;
const FAULTY = ['POST /schedules', 'GET /schedules', 'DELETE *', 'room.agent.restart-managed'];

const plans = fc.record({
  networkSeed: fc.noBias(fc.nat()),
  disturbed: fc.constantFrom(0, 0.1, 0.3),
  steps: fc.array(
    fc.record({
      name: fc.constantFrom(
        'addTask',
        'addTask',
        'ask',
        'restart',
        'remove',
        'removeFromMembers',
        'removeElsewhere',
        'deleteSession',
        'deleteAgent',
        'fault',
        'offline',
        'restartApp',
        'wait',
      ),
      pick: fc.nat(1000),
    }),
    { minLength: 4, maxLength: 16 },
  ),
});

type Step = (pick: number) => unknown;

/** Two agents in a room, whose owner ends their conversations in every way. */
async function startRun() {
  const world = await roomWorld({ inRoom: AGENTS });
  const { control, phone, bindingOf, sessionsOf } = world;
  const { accountId } = world.ports;
  const waitingSessions = () =>
    control
      .sessions(accountId)
      .filter(({ activity, deletedAt }) => !deletedAt && waitsForPerson(activity))
      .map(({ id }) => id);
  /** The tasks and waiting sessions of which the person has read that they may still run. */
  const told = new Set<string>();
  const noteTold = () => {
    for (const id of [...control.activeSchedules().map((task) => task.id), ...waitingSessions()])
      told.add(id);
  };
  const added: Schedule[] = [];
  /** The sessions that the person has asked to delete. Their tasks may be deleted although the session is not. */
  const toDelete = new Set<string>();
  /** While a session is being deleted, its agent creates no more tasks. */
  let deletions = 0;
  const deleting = (work: Promise<unknown>, sessionIds: string[]) => {
    for (const id of sessionIds) toDelete.add(id);
    deletions += 1;
    void work.catch(() => {}).then(() => (deletions -= 1));
  };

  /** What the person uses since the last start of the app. */
  function openScreens() {
    const { app } = phone;
    const ports = app.roomAgents.accountRoomAgentPorts(accountId);
    deletions = 0;
    app.drawnDialogs.subscribe(({ stack }) => {
      // Without loaded texts, a dialog shows the keys.
      if (stack.at(-1)?.message?.includes('ending_left_')) noteTold();
    });
    const panels = AGENTS.map((agentIdentityId) => {
      const panel = started(
        app.roomAgents.createParticipation(
          ports,
          { roomId: ROOM, agentIdentityId },
          { confirm: async () => true, alert() {}, onBusy() {} },
        ),
      );
      panel.focus();
      return panel;
    });
    return {
      app,
      ports,
      panels,
      deleteSession: app.endingSchedules(app.accountRuntime.deleteSession),
      deleteAgent: app.accountAgentPorts(accountId).client.deleteAgent,
    };
  }
  let screens = openScreens();

  const sessionOf = (pick: number) => {
    const agentId = choose(AGENTS, pick) ?? '';
    return sessionsOf(agentId).find((id) => id === bindingOf(agentId)?.kivoSessionId);
  };

  const steps: Record<string, Step> = {
    addTask(pick) {
      const sessionId = sessionOf(pick);
      if (sessionId && deletions === 0)
        added.push(control.addSchedule({ sessionId, prompt: `${pick}` }));
    },
    ask(pick) {
      const sessionId = sessionOf(pick);
      const activity = { runId: `run ${pick}`, runPhase: 'waiting_approval' } as const;
      if (!sessionId || deletions > 0) return;
      control.addMessage(sessionId, { id: `ask ${pick}`, ts: Date.now(), payload: 'May I?' });
      control.setActivity(sessionId, activity);
    },
    restart: (pick) => choose(screens.panels, pick)?.actions.request('restart'),
    remove: (pick) => choose(screens.panels, pick)?.actions.request('remove'),
    async removeFromMembers(pick) {
      const { app, ports } = screens;
      const members = await ports.rooms.listMembers(ROOM);
      const member = members.find(
        ({ agentIdentityId }) => agentIdentityId === choose(AGENTS, pick),
      );
      if (member)
        await app.changeAndEndWork([member], () => ports.rooms.removeMember(ROOM, member.id));
    },
    removeElsewhere: (pick) =>
      sessionOf(pick) && control.removeRoomMember(ROOM, choose(AGENTS, pick) ?? ''),
    deleteSession(pick) {
      const sessionId = sessionOf(pick);
      if (pick % 3 === 0 && sessionId)
        deleting(screens.deleteSession(sessionId, 'auto'), [sessionId]);
    },
    deleteAgent(pick) {
      const agentId = choose(AGENTS, pick) ?? '';
      if (pick % 3 === 0) deleting(screens.deleteAgent(agentId), sessionsOf(agentId));
    },
    fault: (pick) =>
      control.next(choose(FAULTY, pick) ?? '', choose(FAULTS, pick >> 3) ?? FAULTS[0]),
    offline: (pick) => phone.setOnline(pick % 2 === 0),
    async restartApp() {
      await phone.launch();
      screens = openScreens();
    },
    wait: () => {},
  };

  return {
    ...world,
    step: (name: string, pick: number) => steps[name]?.(pick),

    /** The deleted tasks of conversations that still go on in the room. */
    wronglyDeleted() {
      const active = control.activeSchedules().map(({ id }) => id);
      const inRoom = AGENTS.map((agentId) => bindingOf(agentId)?.kivoSessionId);
      return added.filter(
        ({ id, sessionId }) =>
          inRoom.includes(sessionId) && !toDelete.has(sessionId) && !active.includes(id),
      );
    },

    /** The active tasks and waiting questions to which no screen leads, and of which the person has read nothing. */
    async lostWork() {
      const { app, ports } = screens;
      const agents = await ports.agents.listAgents();
      const links = agents.flatMap(({ sessions }) => sessions);
      const withoutRoom = links.filter(({ room }) => !room).map(({ id }) => id);
      const page = started(app.createConversationsWithTasks(withoutRoom, app.scheduleClient));
      await phone.pass(1000);
      const shown = [...page.getState(), ...links.flatMap(({ id, room }) => (room ? [id] : []))];
      const lostTasks = control
        .activeSchedules()
        .filter(({ id, sessionId }) => !told.has(id) && !shown.includes(sessionId));
      // An agent's page lists a conversation without a room if this device knows that it waits.
      const known = app.useSessionsStore.getState().sessions;
      const lostQuestions = waitingSessions().filter(
        (id) =>
          !told.has(id) &&
          !links.some((link) => link.id === id && link.room) &&
          !known.some((session) => session.id === id && waitsForPerson(session.activity)),
      );
      return [...lostTasks, ...lostQuestions];
    },
  };
}

test(
  'however conversations end, a screen leads to each active task and waiting question, or the person has read that it may still run; and no task ends before its conversation',
  async () => {
    const property = fc.asyncProperty(plans, async ({ networkSeed, disturbed, steps }) => {
      const run = await startRun();
      const { phone, control } = run;
      phone.disturb = badNetwork(networkSeed, disturbed);
      for (const { name, pick } of steps) {
        const step = Promise.resolve(run.step(name, pick)).catch(() => {});
        if (name === 'restartApp') await step;
        await phone.pass([0, 100, 3000, 30_000][pick % 4] ?? 0);
      }
      phone.disturb = () => 'pass';
      phone.setOnline(true);
      control.clearFaults();
      await phone.pass(400_000);
      expect(await run.lostWork()).toEqual([]);
      expect(run.wronglyDeleted()).toEqual([]);
      phone.close();
    });
    await checkRuns(property, numRuns);
  },
  timeFor(numRuns),
);

test('a conversation ends within seconds although the service does not answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const silent = { list: () => new Promise<never>(() => {}), mutate: async () => {} };
  const [question, end] = [readOpenWork(['s'], silent), endOpenWork(['s'], silent)];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await question).toMatchObject({ schedules: null });
  expect(await end).toEqual(['schedules']);
});

/*
 * Checks that leaving or dissolving a room ends the work of the person's own agents there, but not
 * that of another person's agent. `open` sets up a simulated service and phone with running and
 * scheduled work, and returns both ways out of the room. `confirm` records the work that the
 * question names, and `ended` reads from the service what was stopped and which tasks remain. A
 * successful exit settles before the work has ended, so time has to pass before a test reads
 * `ended`.
 */
import { expect, test, vi } from 'vitest';
import type { OpenWork } from '@/chat/ending/conversationEnd';
import { OTHER_PHONE, ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';
import { HOME } from '../../../local-service/server';

const MEMBERS = `GET /rooms/${ROOM}/members`;

/** The person has two agents in a room: one is at work, the other has a scheduled task. Maya's agent has one too. */
async function open({ isOwner = true } = {}) {
  const world = await roomWorld({ isOwner });
  const { control, phone, models, sent } = world;
  const maya = control.signIn(OTHER_PHONE).user.id;
  const seed = { displayName: 'm', machineId: '', runtimeAdapter: 'claude', workDir: '~' };
  control.addAgent(maya, seed, 'm');
  // The person's agents "a" and "b" share this room, so it has to admit two for each member.
  control.changeRoom(ROOM, { maxAgentsPerMember: 2 });
  const add = (accountId: string, agentId: string) =>
    control.addAgentToRoom(accountId, agentId, ROOM, 'auto_follow');
  const [working, planned, mayas] = [add(HOME.userId, 'a'), add(HOME.userId, 'b'), add(maya, 'm')];
  control.addMessage(working, { id: 'hi', ts: Date.now(), payload: 'On it.' });
  const letWork = (sessionId: string) => {
    const updatedAt = new Date().toISOString();
    control.setActivity(sessionId, { runId: 'run', runPhase: 'tool_running', updatedAt });
  };
  letWork(working);
  control.addSchedule({ sessionId: planned, prompt: 'Mine' });
  control.addSchedule({ sessionId: mayas, prompt: 'Hers' });
  await phone.pass(1000);

  const page = {
    ...models.accountPagePorts(),
    tell: vi.fn(),
    reloadRoom() {},
    onRoomUpdated() {},
    onCounted() {},
    onLeft: vi.fn(),
    onDissolved: vi.fn(),
    deleteRecord: async () => 'cleared' as const,
  };
  const confirm = vi.fn(async (_openWork: OpenWork) => true);
  return {
    ...world,
    page,
    confirm,
    leave: () => models.createRoomInfo(ROOM, page).leave(confirm),
    dissolve: () => models.createRoomAdministration(ROOM, page).dissolve(confirm),
    /** What has ended: the stopped sessions, and the tasks that are left. */
    ended: () => ({
      stopped: sent('chat.abort').map((body) => (body as { sessionId: string }).sessionId),
      tasks: control.activeSchedules().map(({ prompt }) => prompt),
    }),
    working,
    planned,
    letWork,
  };
}

test.each(['leave', 'dissolve'] as const)(
  'to %s a room ends the work of all the person’s agents there, which the question names, but not that of others',
  async (exit) => {
    const world = await open({ isOwner: exit === 'dissolve' });
    await world[exit]();
    await world.phone.pass(1000);
    // Only "Mine" counts as a schedule here: Maya's agent has no `ownBinding` for this person, so
    // `conversationsOf` drops it.
    const openWork = { isRunning: true, schedules: 1, workers: 0 };
    expect(world.confirm).toHaveBeenCalledExactlyOnceWith(openWork);
    expect(world.ended()).toEqual({ stopped: [world.working], tasks: ['Hers'] });
  },
);

test('a service that can’t list the members keeps nobody in the room, and the agents’ work ends', async () => {
  const { control, phone, dissolve, confirm, page, ended, working } = await open();
  // With the members refused throughout, `loadAgents` has to find the conversations through the
  // person's own list of agents.
  control.next(MEMBERS, { type: 'refuse', status: 500 }, 99);
  await dissolve();
  await phone.pass(1000);
  expect(page.onDissolved).toHaveBeenCalledOnce();
  expect(confirm).toHaveBeenCalledExactlyOnceWith({ isRunning: true, schedules: 1, workers: 0 });
  expect(ended()).toEqual({ stopped: [working], tasks: ['Hers'] });
});

test('while the agents can’t be found, the question says that work may end, and the room is not left', async () => {
  const { control, phone, dissolve, confirm, page, ended, sent } = await open();
  // One dissolve loads the agents twice, for the question and then for the change, and each load
  // tries the members before the agents. Two refusals of each list make both loads fail, and leave
  // none for the second dissolve below.
  for (const list of [MEMBERS, 'GET /agents'])
    control.next(list, { type: 'refuse', status: 500 }, 2);
  await dissolve();
  const unknown = { isRunning: null, schedules: null, workers: null };
  expect(confirm).toHaveBeenCalledExactlyOnceWith(unknown);
  expect(page.tell).toHaveBeenCalledExactlyOnceWith('spaces_manage_action_failed');
  // `loadAgents` fails before `change` is called, so no request to delete the room goes out and
  // both tasks remain.
  expect([sent('DELETE /rooms/*'), ended()]).toEqual([
    [],
    { stopped: [], tasks: ['Mine', 'Hers'] },
  ]);

  await dissolve();
  expect(page.onDissolved).toHaveBeenCalledOnce();
  await phone.pass(1000);
  expect(ended().tasks).toEqual(['Hers']);
});

test('one dialog names all the person’s agents that may still be working on a sleeping computer', async () => {
  const { control, phone, leave, letWork, planned } = await open({ isOwner: false });
  letWork(planned);
  await phone.pass(1000);
  control.setMachineOnline(HOME.machineId, false);
  await phone.pass(1000);
  // The scheduled task of one agent takes longer to delete.
  const answer = phone.hold('answer', 'POST /schedules');
  await leave();
  // While the deletion is held, the ending of "b" stays open. The count in `tellAfterExit` is then
  // above zero, so no dialog opens for "a" alone.
  await phone.pass(2000);
  answer();
  await phone.pass(20_000);
  const dialogs = () =>
    phone.app.drawnDialogs.getState().stack.map(({ title, message }) => [title, message]);
  // Both agents leave the same text, so `describe` gives it once without headings, and only the
  // title names them.
  expect(dialogs()).toEqual([['a · b', 'ending_left_run']]);
});

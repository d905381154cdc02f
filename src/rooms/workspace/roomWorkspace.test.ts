import { expect, test } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';
import { roomAgentSettingsHref } from './roomAgentScope';
import type { RoomWorkspaceEntrance } from './roomWorkspace';

const { userId, machineId } = HOME;

/** The room "r" with the user's agents Builder and Tester. */
async function start({ replicas = true } = {}) {
  const { phone, control } = await startWorld({ manualClock: true, replicas });
  control.addRoom(userId, { id: 'r', name: 'Plans' });
  control.changeRoom('r', { maxAgentsPerMember: 5 });
  function addAgent(displayName: string): string {
    const seed = { displayName, machineId, runtimeAdapter: 'claude', workDir: '~' };
    control.addAgent(userId, seed, displayName);
    return control.addAgentToRoom(userId, displayName, 'r', 'mention_only');
  }
  const [builder, tester] = [addAgent('Builder'), addAgent('Tester')];
  await phone.signIn();
  await phone.idle();

  async function open(entrance: RoomWorkspaceEntrance = {}) {
    const data = phone.app.createRoomWorkspaceData(phone.app.accountRoomPorts(userId, 'r'));
    const workspace = phone.app.createRoomWorkspace(userId, data, entrance);
    workspace.start();
    workspace.focus();
    await phone.idle();
    return { ...workspace, pages: () => workspace.getState().agents.map(({ name }) => name) };
  }
  return { phone, control, open, addAgent, builder, tester };
}

test('the open page stays with its agent, and the unsent text waits for the return of an agent that was removed', async () => {
  const { phone, control, open, tester } = await start();
  const { getChatDraft, saveChatDraft } = phone.app;
  const workspace = await open();
  // There is no page 7, so the last page opens.
  workspace.selectPage(7);
  expect(workspace.getState().activeSessionId).toBe(tester);

  const restarted = control.restartRoomAgent('r', 'Tester');
  await phone.idle();
  expect(workspace.getState().activeAgent).toMatchObject({ name: 'Tester', sessionId: restarted });

  const place = { roomId: 'r', agentIdentityId: 'Tester', machineId };
  saveChatDraft(userId, restarted, { text: 'Half a sen', attachments: [], place });
  control.removeRoomMember('r', 'Tester');
  await phone.idle();
  expect(workspace.getState().activeAgent).toMatchObject({ name: 'Tester', isRemoved: true });
  workspace.select(null);
  expect(workspace.pages()).toEqual(['Builder']);
  expect(getChatDraft(userId, restarted)).toMatchObject({ text: 'Half a sen', isOrphan: true });
});

test.each([
  ['', null],
  ['Half a sentence', 'Builder'],
])(
  'after the person has removed the agent of the open page, with the unsent text %j, the open page is %s',
  async (text, open) => {
    const world = await start();
    const { app } = world.phone;
    const workspace = await world.open({ initialAgentSessionId: world.builder });
    const [agent] = workspace.getState().agents;
    const place = { roomId: 'r', agentIdentityId: 'Builder', machineId };
    if (text) app.saveChatDraft(userId, world.builder, { text, attachments: [], place });
    const { removeRoomAgent, accountRoomAgentPorts } = app.roomAgents;
    await removeRoomAgent(accountRoomAgentPorts(userId), {
      roomId: 'r',
      membershipId: agent?.membershipId ?? '',
      agentId: 'Builder',
      sessionId: world.builder,
    });
    await world.phone.idle();
    expect(workspace.getState().activeAgent?.name ?? null).toBe(open);
  },
);

test('a workspace restricted to a session stays with its agent, even if the agent is restarted while the phone is offline', async () => {
  const { phone, control, open, tester } = await start();
  const workspace = await open({ scopedAgentSessionId: tester });
  phone.setOnline(false);
  const sessionId = control.restartRoomAgent('r', 'Tester');
  await phone.idle();
  phone.setOnline(true);
  await phone.pass(1000);
  expect(workspace.getState().agents).toMatchObject([{ name: 'Tester', sessionId }]);
});

test('the page of an agent that is missing in the stored members opens once the service has answered', async () => {
  const { open, addAgent } = await start();
  (await open()).stop();
  const newcomer = await open({ initialAgentSessionId: addAgent('Newcomer') });
  expect(newcomer.getState().activeAgent?.name).toBe('Newcomer');
  expect((await open({ initialAgentSessionId: 'gone' })).getState().activeSessionId).toBeNull();
});

test('without a connection, the pages have the same order as before', async () => {
  const { phone, open, addAgent, tester } = await start();
  for (const name of ['C', 'D', 'E']) addAgent(name);
  await open();
  phone.setOnline(false);
  await phone.launch();
  const workspace = await open({ initialAgentSessionId: tester });
  expect(workspace.pages()).toEqual(['Builder', 'Tester', 'C', 'D', 'E']);
  expect(workspace.getState()).toMatchObject({ loadState: 'ready', activeSessionId: tester });
});

test.each([
  { call: 'GET /rooms/r', status: 403, times: 2, loadState: 'unavailable', isKept: false },
  { call: 'GET /rooms/r/members', status: 403, times: 2, loadState: 'unavailable', isKept: false },
  { call: 'GET /rooms/r', status: 404, times: 2, loadState: 'unavailable', isKept: true },
  // A single refusal may come from a proxy, so the room is kept.
  { call: 'GET /rooms/r', status: 403, times: 1, loadState: 'ready', isKept: true },
  { call: 'GET /rooms/r', status: 404, times: 1, loadState: 'ready', isKept: true },
])(
  'a room whose $call is refused $times times with $status is $loadState (still stored: $isKept)',
  async (given) => {
    const { phone, control, open } = await start();
    const { app } = phone;
    control.next(given.call, { type: 'refuse', status: given.status }, given.times);
    const workspace = await open();
    await phone.pass(2000);
    expect(workspace.getState().loadState).toBe(given.loadState);
    expect(workspace.getState().room !== null).toBe(given.loadState === 'ready');
    expect((await app.db.getRoomSummaries(userId)).length > 0).toBe(given.isKept);
  },
);

test.each([403, 404])(
  'a room that is refused with %i for a while is shown again later',
  async (status) => {
    const { phone, control, open } = await start({ replicas: false });
    const workspace = await open();
    control.next('GET /rooms/r', { type: 'refuse', status }, 2);
    control.changeRoom('r', { name: 'Later' });
    await phone.pass(2000);
    expect(workspace.getState().loadState).toBe('unavailable');
    await phone.pass(10_000);
    expect(workspace.getState()).toMatchObject({ loadState: 'ready', room: { name: 'Later' } });
  },
);

test('a failed load is repeated, a late answer is ignored, and unchanged members are not replaced', async () => {
  const { phone, control, open } = await start({ replicas: false });
  control.next('GET /rooms/r', { type: 'refuse', status: 502 });
  const workspace = await open();
  expect(workspace.getState().loadState).toBe('failed');
  await phone.pass(5000);
  const { members, agents } = workspace.getState();

  const release = phone.hold('answer', 'GET /rooms/r');
  for (const name of ['Earlier', 'Later']) {
    control.changeRoom('r', { name });
    await phone.idle();
  }
  release();
  await phone.idle();
  expect(workspace.getState().room?.name).toBe('Later');
  expect(workspace.getState().members).toBe(members);
  expect(workspace.getState().agents).toBe(agents);
});

test("an agent's settings open directly only if it is clear which agent is meant", async () => {
  const { control } = await start();
  const members = control.roomMembers('r');
  const leads = (given: typeof members, user: string, identity?: string) =>
    roomAgentSettingsHref('r', given, user, identity).params;
  expect(leads(members, userId, 'Tester')).toEqual({ agentId: 'Tester', contextRoomId: 'r' });
  expect(leads(members.slice(0, 2), userId)).toEqual({ agentId: 'Builder', contextRoomId: 'r' });
  expect(leads(members, userId)).toEqual({ roomId: 'r', agentIdentityId: '' });
  expect(leads(members, 'ben', 'Tester')).toEqual({ roomId: 'r', agentIdentityId: 'Tester' });
});

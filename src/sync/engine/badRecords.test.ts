import { describe, expect, it, test, vi } from 'vitest';
import { type Spoil, Spoiler } from '@/sync/testing/spoiler';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId, machineId } = HOME;

const spoiling = (name: string, path: string, value: Spoil['value']) =>
  new Spoiler((kind) => (kind === name ? { path: path.split('.'), value } : undefined)).rewrite;

async function start() {
  const world = await startWorld({ manualClock: true });
  const { phone, control, addSession } = world;
  control.addMachine(userId, { id: 'other' });
  addSession('a');
  addSession('b', { machineId: 'other' });
  control.addRoom(userId, { id: 'r', name: 'Plans' });
  control.addRoomMessage('r', 'Ben', 'Hello');
  await phone.signIn();
  await phone.idle();
  const shown = () => ({
    machines: phone.app.useMachinesStore.getState().machines.length,
    projects: phone.app.useProjectsStore.getState().projects.length,
    sessions: phone.listed.length,
    rooms: phone.app.getRoomListSnapshot(userId)?.rooms.length,
  });
  return { ...world, shown };
}

test.each([
  ['GET /machines', 'machines.1.os'],
  ['GET /machines', 'machines.1.id'],
  ['GET /projects', 'projects.0.machineName'],
  ['GET /projects', 'projects.0'],
  ['GET /sessions', 'sessions.2.userId'],
  ['GET /rooms', 'rooms.0.id'],
])('%s with null for %s adds the new records and removes none', async (name, path) => {
  const { phone, control, addSession, shown } = await start();
  phone.kill();
  addSession('c', { workDir: 'new' });
  control.changeSession('a', { lastActivityAt: '2100-01-01T00:00:00.000Z' });
  control.addMachine(userId, { id: 'new' });
  control.addRoom(userId, { name: 'New' });
  control.addRoomMessage('r', 'Ben', 'First in the list');
  phone.rewrite = spoiling(name, path, null);
  await phone.launch();
  await phone.idle();
  expect(shown()).toEqual({ machines: 3, projects: 3, sessions: 3, rooms: 2 });
});

test.each([
  ['GET /sessions/activities', 'activities.0.sessionId'],
  ['GET /rooms/join-requests/mine', 'joinRequests.0.id'],
])('%s with null for %s removes no activity and no join request', async (name, path) => {
  const { phone, control } = await start();
  control.setActivity('a', { runId: 'run', runPhase: 'thinking' });
  const ben = control.addAccount('+8613900000000', { id: 'ben', name: 'Ben' });
  control.requestToJoinRoom(control.addRoom(ben.id, { name: 'Closed' }), userId);
  for (const rewrite of [undefined, spoiling(name, path, null)]) {
    phone.rewrite = rewrite;
    await phone.launch();
    await phone.idle();
    expect(phone.listed.find(({ id }) => id === 'a')?.activity).toMatchObject({ runId: 'run' });
    expect(phone.app.getRoomListSnapshot(userId)?.pendingRequests).toHaveLength(1);
  }
});

it('removes no agent if the list has an unreadable one', async () => {
  const { phone } = await start();
  const { db, agentAccountClient } = phone.app;
  for (const agents of [[{ id: 'held' }], [{ id: null }, { id: 'new' }]]) {
    phone.rewrite = () => JSON.stringify({ agents });
    await db.replaceAgents(userId, await agentAccountClient.listAgents());
  }
  expect((await db.getAgents(userId)).map(({ id }) => id).sort()).toEqual(['held', 'new']);
});

it('reads the next page even if a session of the full page was unreadable', async () => {
  const { phone, control } = await startWorld({ manualClock: true, replicas: false });
  for (let index = 0; index < 120; index += 1) {
    control.addSession({ ...HOME, workDir: 'project', id: `s${index}` });
  }
  phone.rewrite = spoiling('GET /sessions', 'sessions.60.id', null);
  await phone.signIn();
  await phone.idle();
  expect(await phone.app.db.getSessionSyncTargets()).toHaveLength(119);
  expect(phone.log).toContain('[read] dropped 1 of 100 sessions');

  phone.rewrite = undefined;
  await phone.launch();
  await phone.idle();
  expect(await phone.app.db.getSessionSyncTargets()).toHaveLength(120);
});

describe.each(['id', 'userId'])('an old session that is listed without its %s', (field) => {
  /** The session's activity is the oldest, so it is only in the list of changes. */
  async function missOldSession() {
    const world = await startWorld({ manualClock: true, replicas: false });
    const { phone, control } = world;
    await phone.signIn();
    await phone.idle();
    phone.kill();
    const add = (id: string, more = {}) =>
      control.addSession({ ...HOME, workDir: 'project', id, ...more });
    add('old', { lastActivityAt: '2020-01-01T00:00:00.000Z' });
    for (let index = 0; index < 120; index += 1) add(`s${index}`);
    phone.rewrite = (_passage, text) =>
      JSON.stringify(
        JSON.parse(text, (_, value) => (value?.id === 'old' ? { ...value, [field]: null } : value)),
      );
    await phone.launch();
    await phone.idle();
    const stored = async () => (await phone.app.db.getSessionSyncTargets()).length;
    expect(await stored()).toBe(120);
    return { ...world, stored };
  }

  it('is requested again soon', async () => {
    const { phone, stored } = await missOldSession();
    phone.rewrite = undefined;
    await phone.pass(5000);
    expect(await stored()).toBe(121);
  });

  it('causes no further requests while it stays unreadable, and is read at the next start', async () => {
    const { phone, control, stored } = await missOldSession();
    await phone.pass(5000);
    control.clearRequests();
    await phone.pass(45_000);
    expect(control.requests('GET /sessions')).toHaveLength(1);
    phone.rewrite = undefined;
    await phone.launch();
    await phone.idle();
    expect(await stored()).toBe(121);
  });
});

test.each([
  ['GET /machines', 'machines', []],
  ['GET /machines', 'machines.0.id', 'x'],
  ['GET /sessions', 'sessions.0.machineId', 'x'],
])('%s with a wrong %s deletes no draft and no unsent message', async (name, path, value) => {
  const { phone, control, shown } = await start();
  const unsent = { id: 'm', role: 'user', ts: Date.now(), content: 'Go', status: 'error' } as const;
  for (const id of ['a', 'b']) {
    phone.app.saveChatDraft(userId, id, { text: 'Half a thought', attachments: [] });
    phone.app.saveChatOutboundMessage(userId, id, unsent, { deliveryState: 'failed' });
  }
  control.changeSession('a', { title: 'Renamed' });
  phone.rewrite = spoiling(name, path, value);
  await phone.engine.onReconnect();
  await phone.idle();
  expect(shown().sessions).toBeLessThan(2);

  phone.rewrite = undefined;
  await phone.launch();
  await phone.idle();
  expect(shown().sessions).toBe(2);
  for (const id of ['a', 'b']) {
    expect(phone.app.getChatDraft(userId, id)?.text).toBe('Half a thought');
    expect(phone.app.getChatOutboundMessages(userId, id)).toHaveLength(1);
  }
});

it('a machine stays online if its status is unreadable', async () => {
  const { phone, control } = await start();
  control.sendEvent({ accountId: userId }, 'machine.status', { machineId, online: 'x' });
  await phone.idle();
  const { machines } = phone.app.useMachinesStore.getState();
  expect(machines.find(({ id }) => id === machineId)?.online).toBe(true);
});

it('an answer without a list of sessions counts as an empty page of the project', async () => {
  const { phone } = await start();
  const id = phone.app.useProjectsStore.getState().projects[0]?.id ?? '';
  phone.rewrite = () => '{}';
  expect(await phone.engine.loadProjectSessions(id)).toMatchObject({ loaded: 0, hasMore: false });
});

test.each([
  `UPDATE machines SET agents = '[null]'`,
  `UPDATE machines SET agentList = '"x"', sessionSyncCapabilities = '0'`,
  `UPDATE sessions SET userState = '"x"', activity = '{', bodyRevision = 'x'`,
  `UPDATE sessions SET indexRevision = 'x'; UPDATE personal_session_published_index SET indexRevision = 'x'`,
  `UPDATE sessions SET bodyStorageMode = 'x'; DELETE FROM personal_session_body_state; DELETE FROM personal_session_published_index`,
  `UPDATE personal_session_messages SET sequence = sequence + 1`,
  `UPDATE room_summaries SET payload = json_set(payload, '$.historyFromSequence', 'x', '$.latestMessage.sequence', 'x')`,
  `UPDATE room_sync_state SET payload = json_set(payload, '$.windowEndSequence', 'x')`,
])('a database with wrong values is corrected at the next start: %s', async (sql) => {
  const { phone, control, shown } = await start();
  await (await phone.app.getDb()).exec(sql);
  phone.kill();
  control.addMessage('a', { id: 'new', ts: Date.now(), payload: 'News' });
  control.addRoomMessage('r', 'Ben', 'News');
  await phone.launch();
  await phone.idle();
  expect(shown()).toEqual({ machines: 2, projects: 2, sessions: 2, rooms: 1 });
  expect(phone.listed.find(({ id }) => id === 'a')?.lastMessagePreview).toBe('News');
  expect(await phone.app.personalSessionBodyStore.getMessages(userId, 'a')).toMatchObject(
    control.messages('a'),
  );
  expect(phone.app.getRoomListSnapshot(userId)?.rooms[0]?.latestMessage?.text).toBe('News');
  expect(await phone.app.db.getRoomMessages(userId, 'r')).toHaveLength(2);
});

it('fetches the lists from the service even if no stored list can be read', async () => {
  const { phone, addSession } = await startWorld({ manualClock: true });
  addSession('a');
  for (const list of ['getSessions', 'getMachines', 'getProjects'] as const) {
    vi.spyOn(phone.app.db, list).mockRejectedValueOnce(new Error('malformed'));
  }
  await phone.signIn();
  await phone.idle();
  expect(phone.listed).toMatchObject([{ id: 'a', machineId }]);
});

import { expect, test } from 'vitest';
import { startWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { machineId, userId } = HOME;
const updatedAt = new Date().toISOString();
const activity = { runId: 'x', runPhase: 'thinking', updatedAt };

/** The person's own computer has the listed session "a" and the internal session "hidden". A colleague shares "other". */
async function start() {
  const world = await startWorld({ manualClock: true });
  const { control, phone, addSession } = world;
  const { app } = phone;
  addSession('a', { indexRevision: 1 });
  addSession('hidden', { nativeSessionVisibility: 'internal' });
  const colleague = control.addAccount('13900000001');
  control.addMachine(colleague.id, { id: 'other', name: 'Other' });
  control.shareMachine('other', userId);
  control.addRoom(colleague.id, { id: 'r', name: 'Plans' });
  control.addRoomMember('r', userId);
  control.addRoomMessages('r', 'Ann', 1);
  await phone.signIn();
  await phone.idle();
  app.useChatStore.getState().setSessionId('a');
  const seen = async () => ({
    sessions: await Promise.all(['a', 'hidden'].map((id) => app.db.getSessionSyncTarget(id))),
    messages: await app.personalSessionBodyStore.getMessages(userId, 'a'),
    lostRevisions: (await app.personalSessionBodyStore.getState(userId, 'a'))?.base,
    activity: phone.listed.map((session) => session.activity),
    queue: app.useChatStore.getState().queue,
    machines: app.useMachinesStore.getState(),
    rooms: app.getRoomListSnapshot(userId),
  });
  return { ...world, seen };
}

/** What "other" sends to write a message into a session, as the given revision of the conversation. */
function forgedMessage({ requests }: World['control'], sessionId: string, revision: number) {
  const subscriptions = requests('session.body.replica.subscribe');
  const { body } = subscriptions.findLast((request) => request.machineId === 'other') ?? {};
  const stream = body as Record<string, unknown>;
  const message = { id: 'x', sessionId, role: 'agent', ts: Date.now(), payload: 'x' };
  const mutation = { revision, mutation: 'upsert', messageId: 'x', message, sequence: 9 };
  const mutations = [{ ...stream, subscriptionId: stream.streamId, sessionId, ...mutation }];
  const batches = [{ sessionId, fromRevision: revision - 1, toRevision: revision, mutations }];
  return { ...stream, batches };
}

test.each<[string, Record<string, unknown>]>([
  ['session.update', { session: { id: 'a', indexRevision: 2, title: 'x' } }],
  ['session.delete', { sessionId: 'a' }],
  ['session.delete', { sessionId: 'hidden' }],
  ['session.user-state', { sessionId: 'a', userState: { pinnedAt: updatedAt, updatedAt } }],
  ['session.activity', { sessionId: 'a', activity }],
  ['session.queue.update', { queue: { sessionId: 'a', pending: [] } }],
  ['machine.status', { machineId, online: true, daemonInstallationId: 'x' }],
  ['machine.agents', { machineId, agents: [] }],
  ['upgrade', { machineId, state: 'failed' }],
  ['room.message.created', { roomId: 'r' }],
])("%s is ignored if it comes from another person's computer", async (event, named) => {
  const { control, phone, seen } = await start();
  const message = { ...control.roomMessages('r')[0], id: 'x', sequence: '9' };
  const payload = named.roomId ? { ...named, event, message } : named;
  const before = await seen();
  control.sendEvent({ machineId: 'other' }, event, payload);
  await phone.idle();
  expect(await seen()).toEqual(before);
  control.sendEvent(named.roomId ? { accountId: userId } : { machineId }, event, payload);
  await phone.idle();
  expect(await seen()).not.toEqual(before);
});

test('a computer can neither write into a conversation of another one, nor say that its messages are lost or its agent has stopped', async () => {
  const { control, phone, seen } = await start();
  control.addSession({ ...HOME, machineId: 'other', id: 'b', workDir: 'project' }, []);
  control.setActivity('a', { runId: 'run', runPhase: 'thinking', updatedAt });
  await phone.idle();
  const before = await seen();
  const marks = JSON.stringify([{ sessionId: 'a', bodyRevision: 0 }]);
  phone.rewrite = (_, text) =>
    text.includes('"machineId":"other"')
      ? text.replace(/"highWatermarks":\[.*?\]/, `"highWatermarks":${marks}`)
      : text;
  control.closeSockets(1006);
  await phone.pass(5000);
  const forged = forgedMessage(control, 'a', 2);
  control.sendEvent({ machineId: 'other' }, 'session.body.replica.delta', forged);
  const queue = { sessionId: 'a', busy: false, pending: [] };
  control.next('chat.queue.get', { type: 'alter', answer: { queue } });
  const { requestMachine } = phone.app.accountRuntime;
  await requestMachine('other', 'chat.queue.get', { sessionId: 'b' });
  await phone.idle();
  expect(await seen()).toEqual(before);
});

test("what the person's own computer says arrives at once and in order, also of unlisted and new sessions, while the database is busy and no list can be fetched", async () => {
  const { control, phone } = await start();
  control.next('GET /sessions', { type: 'refuse', status: 503 }, Number.POSITIVE_INFINITY);
  await phone.launch();
  await phone.idle();
  const { app } = phone;
  const chat = app.useChatStore.getState;
  phone.databaseMs = 1000;
  const writing = app.db.renameMachine(machineId, 'Home');
  for (const sessionId of ['hidden', 'new']) {
    chat().setSessionId(sessionId);
    control.sendEvent({ machineId }, 'session.activity', { sessionId, activity });
    await phone.pass(100);
    expect(chat().currentRunId).toBe('x');
    control.sendEvent({ accountId: userId }, 'session.activity', { sessionId, activity: null });
    await phone.pass(100);
    expect(chat().currentRunId).toBeNull();
  }
  await phone.pass(5000);
  await writing;
});

test('a conversation that was begun while the phone was away is safe before the phone knows whose it is', async () => {
  const { control, phone, addSession } = await start();
  const { app } = phone;
  phone.setActivity('background');
  await phone.pass(120_000);
  for (const id of ['deleted', 'taken', 'written']) addSession(id);
  phone.disturb = ({ kind, name }) =>
    kind === 'answer' && name.startsWith('GET /sessions') ? 1500 : 'pass';
  phone.setActivity('active');
  await phone.pass(500);
  const tell = (event: string, payload: Record<string, unknown>) =>
    control.sendEvent({ machineId: 'other' }, event, payload);
  tell('session.delete', { sessionId: 'deleted' });
  const record = control.session('taken');
  tell('session.update', { session: { ...record, machineId: 'other', indexRevision: 999 } });
  tell('session.body.replica.delta', forgedMessage(control, 'written', 1));
  await phone.pass(60_000);
  const home = phone.listed.filter((session) => session.machineId === machineId);
  expect(home.map(({ id }) => id).sort()).toEqual(['a', 'deleted', 'taken', 'written']);
  const messages = await app.personalSessionBodyStore.getMessages(userId, 'written');
  expect(messages.map(({ id }) => id)).toEqual(['written_first']);
});

test('a phone that has just signed in has all conversations, although another computer says that an old one is deleted', async () => {
  const { control, phone, addSession } = await startWorld({ manualClock: true });
  const colleague = control.addAccount('13900000001');
  control.addMachine(colleague.id, { id: 'other', name: 'Other' });
  control.shareMachine('other', userId);
  for (let count = 0; count < 60; count += 1) addSession(`s${count}`);
  phone.disturb = ({ kind, url }) =>
    kind === 'answer' && url?.includes('limit=100') ? 2000 : 'pass';
  await phone.signIn();
  await phone.pass(1500);
  expect(phone.listed).toHaveLength(50);
  control.sendEvent({ machineId: 'other' }, 'session.delete', { sessionId: 's0' });
  await phone.pass(60_000);
  expect(phone.listed).toHaveLength(60);
});

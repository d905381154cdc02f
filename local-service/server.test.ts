/*
 * Drives the local service from the outside, over real HTTP requests and relay sockets, while
 * `control` plans the agents' replies and faults and shows the state that results. A test starts
 * its own service with `start`, and most tests then sign in, open a socket with `connect` and wait
 * for its first tick before they send requests. `call` makes HTTP requests, and a client's
 * `request` sends frames to the machine and finds the answer by its id. Requests that touch
 * session data carry the identity from `identityOf`, which has to match the machine's present
 * installation. Services and sockets are collected in two lists, which are emptied after each
 * test, so that nothing is left running for the next one.
 */
import { createHash } from 'node:crypto';
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterEach, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import type { Machine } from '@/model/machine/machine';
import type { RoomListItem } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { DEMO_PHONE as phone } from './control';
import { writeFiles } from './demo/demoFiles';
import { REQUIRED_CAPABILITIES } from './protocol';
import { HOME, type LocalService, type LocalServiceOptions, startLocalService } from './server';
import type { SignedIn } from './state/accounts';

/**
 * The payload is typed as present even for a refusal. Tests that expect a refusal therefore check
 * `ok` or `error` and leave the payload alone.
 */
interface Answer<T> {
  ok: boolean;
  error?: string;
  payload: T;
}

interface Event<T> {
  type: 'event';
  event: string;
  payload: T;
}

/**
 * Covers both shapes that arrive on the socket: an event at the top level, such as "tick", and a
 * wrapper whose inner `frame` holds an answer or an event.
 */
interface Frame {
  event?: string;
  payload?: unknown;
  frame?: { id?: string; event?: string };
}

/**
 * Describes a page of the history as well as a batch of the stream, so that the first test can
 * compare the mutations of both.
 */
interface Page {
  toRevision: number;
  hasMore: boolean;
  mutations: Array<{ revision: number; subscriptionId: string }>;
}

const running: LocalService[] = [];
const sockets: WebSocket[] = [];

afterEach(async () => {
  // `splice(0)` takes the sockets out and empties the list in one step, so a later test does not
  // end them again. `terminate` does not wait for a closing handshake, which a silenced socket
  // might not complete.
  for (const socket of sockets.splice(0)) socket.terminate();
  await Promise.all(running.splice(0).map((service) => service.close()));
});

async function start(options?: LocalServiceOptions): Promise<LocalService> {
  const service = await startLocalService(options);
  // Registered before the test gets the service, so it is also closed when an assertion fails
  // halfway.
  running.push(service);
  return service;
}

/**
 * Sends one HTTP request, named like "GET /rooms": the text before the space is the method, the
 * rest is the path, so the path itself must not contain a space. An error status does not throw
 * but is returned with its body. The body of the answer must be JSON, or the call rejects.
 */
async function call<T = { error?: string }>(
  service: LocalService,
  name: string,
  token = '',
  body?: object,
) {
  const [method, path] = name.split(' ');
  const response = await fetch(service.url + path, {
    method,
    headers: {
      authorization: `Bearer ${token}`,
      ...(body && { 'content-type': 'application/json' }),
    },
    ...(body && { body: JSON.stringify(body) }),
  });
  return { status: response.status, body: (await response.json()) as T };
}

/** A client of the relay that keeps all received frames. */
async function connect(service: LocalService, token: string) {
  const query = new URLSearchParams({
    syncProtocol: '2',
    dataEpoch: '2',
    syncCapabilities: REQUIRED_CAPABILITIES.join(','),
    token,
  });
  const socket = new WebSocket(`${service.url.replace('http', 'ws')}/relay/client?${query}`);
  sockets.push(socket);
  const frames: Frame[] = [];
  let closed: { code: number; reason: string } | undefined;
  // The listeners are attached in the same turn in which the socket is created, before it can
  // open, so the first frame is kept too.
  socket.on('message', (data) => frames.push(JSON.parse(String(data))));
  socket.on('close', (code, reason) => {
    closed = { code, reason: String(reason) };
  });
  // Calls `find` every 2 ms until it returns something truthy, and fails when the time limit of
  // `expect.poll` has passed. The poll does not hand over the value, so `find` is called once more
  // at the end. It must therefore have no side effects, and a result of 0 or '' counts as "not
  // yet".
  const until = async <T>(find: () => T | undefined): Promise<T> =>
    expect
      .poll(find, { interval: 2 })
      .toBeTruthy()
      .then(() => find() as T);
  const send = (frame: object) => socket.send(JSON.stringify(frame));
  let requests = 0;
  return {
    frames,
    until,
    closed: () => until(() => closed),
    established: () => until(() => frames.find(({ event }) => event === 'tick')),
    follow: () => send({ type: 'relay.subscribe', machineId: HOME.machineId }),
    // Unwraps inner frames and returns the events received so far. It does not wait, so a test
    // must first wait for something that comes after the events it needs.
    events: <T>(name: string) =>
      frames
        .map(({ frame, ...top }) => frame ?? top)
        .filter((frame): frame is Event<T> => frame.event === name),
    // Numbers the requests "req_1", "req_2" and so on, and picks the answer with the same id.
    // Events or other answers in between do no harm. A refusal is returned with `ok: false` and
    // does not reject; only a missing answer makes the test fail.
    async request<T = object>(method: string, params: object): Promise<Answer<T>> {
      requests += 1;
      const id = `req_${requests}`;
      send({
        type: 'relay',
        machineId: HOME.machineId,
        frame: { type: 'req', method, params, id, traceId: '' },
      });
      const answer = await until(() => frames.find(({ frame }) => frame?.id === id)?.frame);
      return answer as unknown as Answer<T>;
    },
  };
}

async function signedIn(service: LocalService) {
  const { token } = service.control.signIn();
  const client = await connect(service, token);
  // A `WebSocket` throws if something is sent while it is still connecting, so no request may go
  // out before the first tick has come.
  await client.established();
  return { token, client, identity: await identityOf(service, token) };
}

/**
 * Reads the installation id at the time of the call. Once the machine is reinstalled, an identity
 * fetched earlier no longer fits.
 */
async function identityOf(service: LocalService, token: string) {
  const { body } = await call<{ machines: Machine[] }>(service, 'GET /machines', token);
  const daemonInstallationId = body.machines[0]?.daemonInstallationId;
  return { protocolVersion: 2, dataEpoch: 2, daemonInstallationId };
}

it('a client signs in, sends a message, and gets the answer by stream and by page', async () => {
  const service = await start();
  const { control } = service;
  expect(await call(service, 'POST /auth/send-code', '', { phone })).toMatchObject({ status: 200 });
  const verified = await call<SignedIn>(service, 'POST /api/auth/verify-code', '', {
    phone,
    code: '1234',
  });
  const { token, user } = verified.body;
  expect(user.id).toBe(HOME.userId);

  const client = await connect(service, token);
  await client.established();
  // The subscription comes before the session is created, because the check of the
  // "session.update" events below expects the index revisions from 1 on.
  client.follow();
  const identity = await identityOf(service, token);

  const created = await call<{ session: Session }>(service, 'POST /sessions/local/sess_1', token, {
    machineId: HOME.machineId,
    agentType: 'claude',
    workDir: '/work',
  });
  expect(created.body.session).toMatchObject({ id: 'sess_1', indexRevision: 1, bodyRevision: 0 });

  // The stream is subscribed to while the body is still at revision 0. Otherwise it could not be
  // expected to deliver the same mutations as a page that begins after revision 0.
  const stream = { appInstallationId: 'app', streamId: 'body_app', generation: 7 };
  const subscribed = await client.request('session.body.replica.subscribe', {
    ...identity,
    ...stream,
  });
  expect(subscribed.payload).toMatchObject({ ...identity, ...stream });

  // The reply is planned before the message is sent, because the idle agent may begin as soon as
  // it gets the message.
  control.scriptReply(HOME.machineId, [
    { do: 'tool', name: 'list_files', command: 'ls', result: 'README.md' },
    { do: 'say', text: 'There is one file, and it explains how everything is put together.' },
  ]);
  const message = { ...identity, sessionId: 'sess_1', clientMessageId: 'user-1' };
  const sent = await client.request('chat.enqueue', { ...message, text: 'What is in here?' });
  expect(sent).toMatchObject({ ok: true, payload: { ...message, deliveryState: 'committed' } });

  // Waits for the message and the agent's activity, as both must have settled before the page is
  // read. A change after that would be in the stream but not in the page.
  const finished = () => {
    const state = control.messages('sess_1')[0]?.deliveryState;
    return state === 'completed' && control.session('sess_1')?.activity === null;
  };
  await client.until(finished);

  const page = await client.request<Page>('session.history.sync', {
    ...identity,
    sessionId: 'sess_1',
    syncId: 'replica_1',
    afterRevision: 0,
    limit: 200,
  });
  const { mutations, toRevision, hasMore } = page.payload;
  expect(hasMore).toBe(false);
  // The revisions must run from 1 to `toRevision` without a gap or a repetition: with `toRevision`
  // 4, the list is 1, 2, 3, 4.
  expect(mutations.map(({ revision }) => revision)).toEqual(
    Array.from({ length: toRevision }, (_, index) => index + 1),
  );
  const streamed = client
    .events<{ batches: Page[] }>('session.body.replica.delta')
    .flatMap(({ payload }) => payload.batches)
    .flatMap((batch) => batch.mutations);
  // Only the subscription id may differ between the stream and the page, so it is dropped before
  // the comparison.
  const withoutSubscription = ({ subscriptionId, ...mutation }: Page['mutations'][number]) =>
    mutation;
  expect(streamed.map(withoutSubscription)).toEqual(mutations.map(withoutSubscription));

  const index = control.session('sess_1');
  expect(index).toMatchObject({ bodyRevision: toRevision, localReady: true, attentionCount: 1 });
  const revisions = client
    .events<{ session: Session }>('session.update')
    .map(({ payload }) => payload.session);
  expect(revisions.map(({ indexRevision }) => indexRevision)).toEqual(
    revisions.map((_, position) => position + 1),
  );
  expect(control.requests('chat.*')).toHaveLength(1);
});

it('an agent answers messages one by one, asks for permission, and can be stopped', async () => {
  const service = await start();
  const { control } = service;
  const { client, identity } = await signedIn(service);
  const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
  const request = (method: string, params: object) =>
    client.request<{ deliveryState: string; queue: { pending: Array<{ id: string }> } }>(method, {
      ...identity,
      sessionId,
      ...params,
    });
  const enqueue = (clientMessageId: string) =>
    request('chat.enqueue', { clientMessageId, text: clientMessageId });
  const waiting = async () => {
    const { payload } = await request('chat.queue.get', {});
    return payload.queue.pending.map(({ id }) => id);
  };

  const question = { do: 'ask', title: 'Run it?', content: 'npm test' } as const;
  const allowed = [{ do: 'say', text: 'All green.' }] as const;
  // Planned replies are used up in the order of the messages: "first" gets the question that goes
  // on with "All green.", and "third" gets the question that stays open until the abort.
  control.scriptReply(HOME.machineId, [{ ...question, allowed: [...allowed] }]);
  control.scriptReply(HOME.machineId, [question]);
  await enqueue('first');
  for (const id of ['second', 'third', 'fourth']) {
    expect((await enqueue(id)).payload.deliveryState).toBe('queued');
  }
  // The queue is second, third, fourth. Promoting "third" makes it third, second, fourth, and
  // deleting "second" leaves third, fourth.
  await request('chat.queue.promote', { queueMessageId: 'third' });
  await request('chat.queue.delete', { queueMessageId: 'second' });
  expect(await waiting()).toEqual(['third', 'fourth']);

  // A question is a message whose payload is JSON with the permission's id. Until it has arrived,
  // the result is undefined and `until` goes on polling.
  const permission = () => {
    const last = control.messages(sessionId).findLast(({ payload }) => payload.includes('Run it?'));
    return last && JSON.parse(last.payload).permission.id;
  };
  const decision = { sessionId, permissionId: await client.until(permission) };
  await client.request('agent.permission.respond', { ...decision, optionId: 'allow_once' });
  // The agent receives "third" only after it has finished "first", so a length of 2 also means
  // that the answer to "first" is complete.
  await client.until(() => control.received(sessionId).length === 2);
  expect(control.messages(sessionId).map(({ payload }) => payload)).toContain('All green.');

  const asked = () => control.session(sessionId)?.activity?.runPhase === 'waiting_approval';
  await client.until(asked);
  // Planned before the abort, because the abort lets the agent go on to "fourth". With an empty
  // reply that task ends without a question, and the activity becomes null.
  control.scriptReply(HOME.machineId, []);
  await request('chat.abort', {});
  await client.until(() => control.session(sessionId)?.activity === null);
  await client.until(() => control.received(sessionId).length === 3);
  expect(control.received(sessionId).map(({ text }) => text)).toEqual(['first', 'third', 'fourth']);
});

it('a message for an idle agent can be deleted until the agent begins, if the agent has a start delay', async () => {
  const service = await start();
  const { control } = service;
  const { client, identity } = await signedIn(service);
  const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
  const params = { ...identity, sessionId };
  const enqueue = (clientMessageId: string) =>
    client.request<{ deliveryState: string }>('chat.enqueue', {
      ...params,
      clientMessageId,
      text: clientMessageId,
    });
  // Without a delay an idle agent takes a message at once, and the state is "committed". With the
  // delay the state is "queued", and the deletion below has 100 ms to arrive.
  control.setStartDelay(HOME.machineId, 100);
  for (const id of ['first', 'second'])
    expect((await enqueue(id)).payload.deliveryState).toBe('queued');
  await client.request('chat.queue.delete', { ...params, queueMessageId: 'first' });
  await client.until(() => control.received(sessionId).length);
  expect(control.received(sessionId).map(({ text }) => text)).toEqual(['second']);
});

it.each([0, 50])(
  'a message for an interrupted agent waits until the agent has finished its task (start delay: %i ms)',
  async (startDelay) => {
    const service = await start();
    const { control } = service;
    const { client } = await signedIn(service);
    const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
    control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: '' }]);
    control.say(sessionId, 'first');
    // The agent must be in the middle of its task before the restart. The start delay is also set
    // only after this, so that it does not hold back the first message.
    await client.until(() => control.questions(sessionId).length);
    control.setStartDelay(HOME.machineId, startDelay);
    control.restartDaemon(HOME.machineId);
    control.say(sessionId, 'second');
    // That something does not happen cannot be polled for, so the test waits a fixed time. 200 ms
    // is four times the longer start delay of 50 ms, so "second" would have begun by now if it
    // waited for the delay alone.
    await delay(200);
    expect(control.queued(sessionId)).toEqual(['second']);
    // The task is taken up again before its question is answered. Only when it has ended does the
    // agent receive "second", as the length of 2 shows.
    control.continueTasks(HOME.machineId);
    control.answer(sessionId, control.questions(sessionId)[0]?.permissionId ?? '');
    await client.until(() => control.received(sessionId).length === 2);
  },
);

it('an agent that asks two questions at once goes on when both are answered', async () => {
  const service = await start();
  const { control } = service;
  const { client, identity } = await signedIn(service);
  const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
  const say = (text: string) => [{ do: 'say' as const, text }];
  const questions = ['First', 'Second'].map((title) => ({
    title,
    content: '',
    allowed: say(`${title} allowed`),
    refused: say(`${title} refused`),
  }));
  control.scriptReply(HOME.machineId, [{ do: 'askAll', questions }]);
  const message = { ...identity, sessionId, clientMessageId: 'user-1' };
  await client.request('chat.enqueue', { ...message, text: 'Go' });
  await client.until(() => control.questions(sessionId).length === 2);
  const [first, second] = control.questions(sessionId).map(({ permissionId }) => permissionId);

  const decide = (permissionId: string | undefined, optionId: string) =>
    client.request('agent.permission.respond', { sessionId, permissionId, optionId });
  // The second question is answered first. The agent must still be waiting for approval
  // afterwards, because the first one is open.
  expect(await decide(second, 'reject_once')).toMatchObject({ ok: true });
  expect(control.session(sessionId)?.activity?.runPhase).toBe('waiting_approval');
  // The new wording is set while the question is still open. The stored message is changed in
  // place, which the last check of this test reads back from `texts[1]`.
  control.rephrase(sessionId, first ?? '', { content: 'rm -r build' });
  control.answer(sessionId, first ?? '');
  // A question can be settled once. The client's refusal comes after `control.answer` has allowed
  // it, so it finds no open permission and changes nothing.
  expect(await decide(first, 'reject_once')).toMatchObject({ error: 'permission_not_found' });

  await client.until(() => control.session(sessionId)?.activity === null);
  const texts = control.messages(sessionId).map(({ payload }) => payload);
  // The first three messages are "Go" and the two questions. The results follow in the order of
  // the questions, not of the answers: "First allowed" comes first although the second question
  // was answered earlier.
  expect(texts.slice(3)).toEqual(['First allowed', 'Second refused']);
  expect(JSON.parse(texts[1] ?? '')).toMatchObject({
    title: 'First',
    content: 'rm -r build',
    permission: { id: first },
  });
});

it('a machine that was restarted does not work, but the service still lists its last activity', async () => {
  const service = await start();
  const { control } = service;
  const { client, identity } = await signedIn(service);
  const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
  // Sets the machine's clock back by one hour, before the activity begins, so that the activity
  // carries the machine's time. The check for more than 3,500,000 ms leaves 100 seconds of room
  // for the test's own duration.
  control.setMachineClock(HOME.machineId, -3_600_000);
  control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: '' }]);
  const message = { ...identity, sessionId, clientMessageId: 'user-1' };
  await client.request('chat.enqueue', { ...message, text: 'Go' });
  const activity = () => control.session(sessionId)?.activity;
  await client.until(() => activity()?.runPhase === 'waiting_approval');
  const before = activity();
  expect(Date.now() - Date.parse(before?.updatedAt ?? '')).toBeGreaterThan(3_500_000);

  // The machine stays offline after the restart until the test brings it back, so the first look
  // at the queue is refused.
  control.restartMachine(HOME.machineId);
  const queue = () =>
    client.request<{ queue: { busy: boolean } }>('chat.queue.get', { ...identity, sessionId });
  expect(await queue()).toMatchObject({ error: 'machine_offline' });
  control.setMachineOnline(HOME.machineId, true);
  // The machine itself reports that it is no longer busy, while the service still lists the
  // activity from before the restart. The two answers differ on purpose here.
  expect((await queue()).payload.queue.busy).toBe(false);
  expect(activity()).toEqual(before);
});

it('a client that requests changed sessions page by page gets each once, also deleted ones', async () => {
  const service = await start();
  const { control } = service;
  const { token } = control.signIn();
  const ids = Array.from({ length: 5 }, () => control.addSession({ ...HOME, workDir: 'a' }).id);
  // Deleting a session counts as a change and gives it a new time, so the second session moves to
  // the end of the order.
  control.deleteSession(ids[1] ?? '');
  const seen: string[] = [];
  // Each page starts after the time of the last session on the page before, and an empty page ends
  // the loop. With two sessions a page, the pages are 0 and 2, then 3 and 4, then the deleted 1.
  // Sessions with the same time could be lost at the edge of a page, so their times must differ.
  for (let cursor = 1; ; ) {
    const path = `GET /sessions?updatedAfter=${cursor}&limit=2`;
    const { sessions } = (await call<{ sessions: Session[] }>(service, path, token)).body;
    if (sessions.length === 0) break;
    seen.push(...sessions.map(({ id }) => id));
    cursor = Date.parse(sessions.at(-1)?.updatedAt ?? '');
  }
  expect(seen).toEqual([ids[0], ids[2], ids[3], ids[4], ids[1]]);
  // Without `updatedAfter` the deleted session is left out, so 4 of the 5 remain.
  const { body } = await call<{ sessions: Session[] }>(service, 'GET /sessions?limit=50', token);
  expect(body.sessions).toHaveLength(4);
  expect(await call(service, `DELETE /sessions/${ids[1]}`, token, {})).toMatchObject({
    status: 404,
  });
});

it('planned faults change the answers to HTTP requests', async () => {
  const service = await start();
  const { control } = service;
  const { token, refreshToken } = control.signIn();
  const rooms = () => call<{ rooms: RoomListItem[] }>(service, 'GET /rooms', token);

  // A planned fault applies to one request; the same request right after it is answered normally.
  control.next('GET /rooms', { type: 'refuse', status: 503, error: 'busy' });
  expect(await rooms()).toEqual({ status: 503, body: { error: 'busy' } });
  expect((await rooms()).status).toBe(200);

  // The room is created although the client gets no answer, so "Lost" is in the list below. The
  // repeated request is carried out twice and creates "Twice" two times.
  control.next('POST /rooms', { type: 'loseAnswer' });
  const create = call(service, 'POST /rooms', token, { name: 'Lost' });
  await expect(create).rejects.toThrow();
  control.next('POST /rooms', { type: 'repeat' });
  await call(service, 'POST /rooms', token, { name: 'Twice' });
  const names = (await rooms()).body.rooms.map(({ name }) => name);
  expect(names).toEqual(['Lost', 'Twice', 'Twice']);

  control.next('GET /rooms', { type: 'hang' });
  const hanging = fetch(`${service.url}/rooms`, { signal: AbortSignal.timeout(30) });
  await expect(hanging).rejects.toThrow('timeout');

  control.expireAccessTokens();
  expect((await rooms()).status).toBe(401);
  const renewed = await call<SignedIn>(service, 'POST /auth/refresh', '', { refreshToken });
  expect((await call(service, 'GET /rooms', renewed.body.token)).status).toBe(200);
  // The first refresh token has already been used once. After this call it is accepted one more
  // time and then refused, whereas `revokeRefreshTokens` also ends a token that has not been used
  // yet.
  control.retireRefreshTokens();
  expect((await call(service, 'POST /auth/refresh', '', { refreshToken })).status).toBe(200);
  expect((await call(service, 'POST /auth/refresh', '', { refreshToken })).status).toBe(401);
  control.revokeRefreshTokens();
  const unused = { refreshToken: renewed.body.refreshToken };
  expect((await call(service, 'POST /auth/refresh', '', unused)).status).toBe(401);
  // The log counts requests of the client, not executions: the lost and the repeated request make
  // 2 entries, although there are three rooms.
  expect(control.requests('POST /rooms')).toHaveLength(2);
});

it('planned faults change the answers of machines, and tests can break sockets', async () => {
  const service = await start();
  const { control } = service;
  const { token, client, identity } = await signedIn(service);
  const sessionId = control.addSession({ ...HOME, workDir: 'a' }).id;
  const message = { ...identity, sessionId, clientMessageId: 'user-1' };
  const status = () =>
    client.request<{ state: string; dataEpoch: number }>('session.message.status', message);

  control.next('chat.enqueue', { type: 'refuse', error: 'no' });
  const refused = await client.request('chat.enqueue', { ...message, text: 'Hello' });
  expect(refused).toMatchObject({ ok: false, error: 'no' });
  // The refused message has left no trace on the machine, so a client may send it again under the
  // same id.
  expect((await status()).payload.state).toBe('not_found');
  control.next('session.message.status', { type: 'alter', answer: { dataEpoch: 1 } });
  expect((await status()).payload.dataEpoch).toBe(1);

  control.setMachineOnline(HOME.machineId, false);
  expect(await status()).toMatchObject({ ok: false, error: 'machine_offline' });
  control.setMachineOnline(HOME.machineId, true);
  // The machine gets a new installation id, so the identity that the client fetched earlier no
  // longer matches.
  control.reinstallMachine(HOME.machineId);
  expect(await status()).toMatchObject({ ok: false, error: 'daemon_identity_mismatch' });

  control.closeSockets(4004, 'machine gone');
  expect(await client.closed()).toEqual({ code: 4004, reason: 'machine gone' });

  // This socket gets its tick before the sockets are silenced. That tick stays its only frame,
  // because the event sent afterwards does not reach it.
  const muted = await connect(service, token);
  await muted.established();
  control.silenceSockets();
  control.sendEvent({ accountId: HOME.userId }, 'room.updated', {});
  control.withholdTicks();
  const silent = await connect(service, token);
  // With ticks withheld, `established` would not return. The log shows the opening instead: the
  // sockets of `signedIn`, `muted` and `silent` make 3.
  await silent.until(() => control.requests('relay.open').length === 3);
  expect(silent.frames).toEqual([]);
  expect(muted.frames).toHaveLength(1);
  control.expireAccessTokens();
  const unknown = await connect(service, token);
  expect((await unknown.closed()).code).toBe(4001);
});

it('files outside the served folder can be neither read nor written', async () => {
  const service = await start({ demo: true });
  const { client } = await signedIn(service);
  const listing = await client.request<{ entries: Array<{ name: string }> }>('fs.ls', {
    path: '~',
  });
  expect(listing.payload.entries.map(({ name }) => name)).toContain('atlas-web');
  // An absolute path, a step above the folder, and a path that begins inside the folder and climbs
  // out of it.
  for (const path of ['/etc/passwd', '../', 'atlas-web/../../x']) {
    expect(await client.request('fs.read', { path, encoding: 'auto' })).toMatchObject({
      ok: false,
    });
    expect(await client.request('fs.write', { path, content: '' })).toMatchObject({ ok: false });
  }
});

describe('a machine that is shared with another account', () => {
  /**
   * Shares the machine with another account, which gets this permission. The account may also read the
   * session in "project".
   */
  async function openSharedMachine(permission: 'view' | 'use') {
    const service = await start();
    const { control, folder } = service;
    await writeFiles(folder, {
      'project/a.md': 'A',
      'project-2/b.md': 'B',
      'linked.md': 'L',
      'picture #1.png': 'P',
      '.ssh/id_rsa': 'secret',
    });
    // A link inside the project that leads out of it. "project/out/id_rsa" looks like a file of
    // the project, so the path's text alone cannot decide about access.
    await symlink(join(folder, '.ssh'), join(folder, 'project/out'));
    // The name contains a space and a "#", which must not be taken for the start of a fragment as
    // in the link "../linked.md#L1".
    const picture = { path: `${folder}/picture #1.png`, name: 'P', mimeType: 'image/png' };
    const attachments = [{ ...picture, kind: 'image' }];
    const { id: sessionId } = control.addSession({ ...HOME, workDir: 'project' }, [
      { role: 'user', payload: JSON.stringify({ v: 1, type: 'user', content: '', attachments }) },
      { role: 'agent', payload: 'Not `~/.ssh/id_rsa`, but [this](../linked.md#L1) in `~`.' },
    ]);
    const account = control.addAccount('+8613900000009');
    control.shareMachine(HOME.machineId, account.id, permission);
    control.showSession(sessionId, account.id);
    const { token } = control.signIn('+8613900000009');
    const client = await connect(service, token);
    await client.established();
    const identity = await identityOf(service, token);
    // Tells whether a request is allowed. A failure for another reason, such as a wrong parameter,
    // fails the test and is not mistaken for a refused permission.
    const isAllowed = async (method: string, params: object) => {
      const { ok, error } = await client.request(method, params);
      if (!ok) expect(error).toMatch('permission denied');
      return ok;
    };
    return { service, token, account, sessionId, client, identity, isAllowed };
  }

  it('a viewer can read a session, its folder, and the files that its messages link to', async () => {
    const { client, identity, sessionId, isAllowed } = await openSharedMachine('view');
    const history = { ...identity, sessionId, syncId: 's', afterRevision: 0, limit: 9 };
    const { payload } = await client.request<Page>('session.history.sync', history);
    expect(payload.mutations).toHaveLength(2);
    const message = { ...identity, sessionId, clientMessageId: 'm', text: 'Hello' };
    expect((await client.request('chat.enqueue', message)).ok).toBe(false);

    // The archive is made by the viewer's own request, and the viewer may then read it at the path
    // that the answer names.
    const zip = await client.request<{ outputPath: string }>('fs.archive.zip', { path: 'project' });
    expect(await isAllowed('fs.ls', { path: 'project' })).toBe(true);
    // The client names the file itself as the root. The refusals below show that this claim gives
    // no access.
    const read = (path: string) => isAllowed('fs.read', { path, rootPath: path, encoding: 'auto' });
    for (const path of ['project/a.md', '~/linked.md', 'picture #1.png', zip.payload.outputPath]) {
      expect(await read(path), path).toBe(true);
    }
    // A path in backticks, as in the agent's message, is no link and opens nothing. A file that
    // does not exist is refused like a forbidden one.
    const outside = ['~/.ssh/id_rsa', 'project/../.ssh/id_rsa', 'project/out/id_rsa', '~/none'];
    // "project-2" begins with the same letters as the readable folder "project", so comparing the
    // start of the path is not enough.
    for (const path of [...outside, 'project-2/b.md']) expect(await read(path), path).toBe(false);
    for (const path of ['~', '__roots__', 'project/out', 'project-2']) {
      expect(await isAllowed('fs.ls', { path }), path).toBe(false);
      expect(await isAllowed('fs.archive.zip', { path }), path).toBe(false);
    }
  });

  it.each(['view', 'use'] as const)(
    'only the permission "use" allows changing files and starting sessions: "%s"',
    async (grant) => {
      const { service, token, account, identity, isAllowed } = await openSharedMachine(grant);
      const own = { userId: account.id, machineId: HOME.machineId, workDir: 'project' };
      const { id: sessionId } = service.control.addSession(own);
      const file = { name: 'new', targetPath: 'project', totalSize: 0 };
      const attachment = { ...identity, transferId: 't', rootPath: 'project', name: 'new' };
      // The order matters for "use": the rename turns "a.md" into "b.md", which the export then
      // reads. `fs.transfer.start` appears twice because it takes a target folder or an attachment
      // with a transfer id.
      for (const [method, params] of [
        ['fs.write', { path: 'project/a.md', content: 'B' }],
        ['fs.rename', { path: 'project/a.md', newName: 'b.md' }],
        ['fs.transfer.start', file],
        ['fs.transfer.start', attachment],
        ['fs.export.markdown-pdf.setup', {}],
        ['fs.export.markdown-pdf', { path: 'project/b.md' }],
        ['chat.enqueue', { ...identity, sessionId, clientMessageId: 'm', text: 'Change it' }],
      ] as const) {
        expect(await isAllowed(method, params), method).toBe(grant === 'use');
      }
      // A viewer may not start a session or project either, because that would open any folder to the viewer.
      const place = { machineId: HOME.machineId, agentType: 'claude', workDir: '.ssh' };
      for (const record of ['sessions', 'projects']) {
        const { status } = await call(service, `POST /${record}`, token, place);
        expect(status).toBe(grant === 'use' ? 200 : 403);
      }
    },
  );
});

it('an interrupted upload continues, and two files of the same name are both kept', async () => {
  const service = await start();
  const { client, identity } = await signedIn(service);
  // Uploads a text in two attempts. `totalSize` counts characters, which equals the number of
  // bytes only for plain ASCII contents like those used here.
  const upload = async (transferId: string, content: string) => {
    const transfer = { ...identity, transferId, rootPath: 'project' };
    const request = (step: string, params = {}) =>
      client.request<{ path: string; reused: boolean; offsets: Record<string, number> }>(
        `fs.transfer.${step}`,
        { ...transfer, ...params },
      );
    const description = {
      name: 'image.png',
      totalSize: content.length,
      sha256: createHash('sha256').update(content).digest('hex'),
      mimeType: 'image/png',
      kind: 'file',
    };
    const started = await request('start', description);
    // The machine already has this file with the same content, so no chunk is sent and the
    // existing path is used.
    if (started.payload.reused) return started.payload;
    const data = Buffer.from(content).toString('base64');
    // Four base64 characters hold exactly 3 bytes, which is the offset that the second "start"
    // reports. The whole content is then sent again from offset 0, so the machine must accept
    // bytes that it already has.
    await request('chunk', { offset: 0, data: data.slice(0, 4) });
    const resumed = await request('start', description);
    expect(resumed.payload.offsets).toEqual({ __file__: 3 });
    await request('chunk', { offset: 0, data });
    return (await request('finish')).payload;
  };
  const first = await upload('one', 'first picture');
  const second = await upload('two', 'second picture');
  // The third upload has the name and content of the first one and gets its path. The second has
  // the same name but other content, and reading both files back shows that it has not replaced
  // the first.
  expect(await upload('three', 'first picture')).toMatchObject({ reused: true, path: first.path });
  for (const [{ path }, content] of [
    [first, 'first picture'],
    [second, 'second picture'],
  ] as const) {
    const read = await client.request('fs.read', { path, encoding: 'auto' });
    expect(read.payload).toEqual({ content });
  }
});

it('the service answers only this computer and its own network', async () => {
  const service = await start({ control: true });
  const from = (origin: string) =>
    fetch(`${service.url}/auth/public-config`, { headers: { origin } });
  const allowed = await from('http://localhost:8081');
  expect(allowed.headers.get('access-control-allow-origin')).toBe('http://localhost:8081');
  expect((await from('https://elsewhere.example')).status).toBe(403);
  // The array holds the arguments for the method of `control` that the path names. These paths
  // exist only if the service was started with `control: true`; otherwise the answer is 404.
  const control = await call(service, 'POST /__control/setCaptcha', '', ['app-1']);
  expect(control.status).toBe(200);
  expect((await call(service, 'POST /auth/send-code', '', { phone })).body.error).toBe(
    'captcha_required',
  );
  const closed = await start();
  expect((await call(closed, 'POST /__control/requests', '', [])).status).toBe(404);
});

it.each([
  ['/relay/client', 'http://localhost:8081', 'opened'],
  ['/relay/client', 'https://elsewhere.example', 'refused'],
  ['/relay/other', 'http://localhost:8081', 'refused'],
])('a socket to %s from %s is %s', async (path, origin, expected) => {
  const service = await start();
  const socket = new WebSocket(service.url.replace('http', 'ws') + path, { origin });
  sockets.push(socket);
  // A refused handshake is reported as an "error" event. It resolves the promise with "refused"
  // instead of rejecting, so that every row of the table can compare an outcome.
  const outcome = await new Promise((resolve) => {
    socket.on('open', () => resolve('opened')).on('error', () => resolve('refused'));
  });
  expect(outcome).toBe(expected);
});

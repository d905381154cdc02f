import { expect, test } from 'vitest';
import type { Session } from '@/model/session/session';
import type { Fate, Passage } from '@/sync/testing/phoneWire';
import { startWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../local-service/server';

const { userId, machineId } = HOME;

async function start() {
  const world = await startWorld({ manualClock: true });
  const { control, phone } = world;
  for (let index = 0; index < 105; index += 1) {
    control.addSession({ ...HOME, workDir: 'project', id: `old${index}` });
  }
  world.addSession('chat');
  control.addRoom(userId, { id: 'room', name: 'Plans' });
  control.addRoomMessage('room', 'Ben', 'Hello');
  await phone.signIn();
  await phone.pass(2000);
  return world;
}

/** Another device or the service changes one record of every kind that the phone has a copy of. */
function changeElsewhere({ control, addSession }: World, round: number): void {
  control.changeSession('old0', { title: `${round}` });
  control.changeUserState('old1', { pinned: round % 2 === 0 });
  control.setActivity('old2', { runId: `run${round}`, runPhase: 'thinking' });
  control.addMessage('chat', { id: `said${round}`, ts: Date.now(), payload: 'More' });
  control.addRoomMessage('room', 'Ben', `${round}`);
  addSession(`new${round}`);
  if (control.session(`new${round - 1}`)) control.deleteSession(`new${round - 1}`);
}

async function expectCurrent({ control, phone }: World, after: string): Promise<void> {
  const { app } = phone;
  const summary = (sessions: Session[]) =>
    sessions
      .map(({ id, indexRevision, activity, userState }) =>
        [id, indexRevision, activity?.runId, !!userState?.pinnedAt, userState?.lastReadAt].join(),
      )
      .sort();
  const bodies = (sessions: Session[]) =>
    sessions.map(({ id, bodyRevision }) => `${id} ${bodyRevision}`).sort();
  const truth = control.sessions(userId);
  // The service sends this event only to devices that are subscribed to the machine. So if the phone receives
  // the event, it has renewed its subscription.
  control.sendEvent({ machineId }, 'machine.agents', {
    machineId,
    agents: [{ type: `custom:${phone.clock.elapsed}` }],
  });
  await phone.idle();
  const stored = await app.db.getRoomMessages(userId, 'room');
  expect(
    {
      sessions: summary(await app.db.getSessionSyncTargets()),
      bodies: bodies(phone.listed),
      machines: app.useMachinesStore.getState().machines,
      projects: app.useProjectsStore.getState().projects.length,
      roomMessages: stored.map(({ id }) => id),
      unsettled: app.getChatOutboundSessionIds(userId),
    },
    after,
  ).toMatchObject({
    sessions: summary(truth),
    bodies: bodies(truth.filter(({ localReady }) => localReady)),
    machines: [{ online: true, agentList: [`custom:${phone.clock.elapsed}`] }],
    projects: 1,
    roomMessages: control.roomMessages('room').map(({ id }) => id),
    unsettled: [],
  });
}

const OCCASIONS: Record<string, (world: World, round: number) => unknown> = {
  async 'the first sign-in'({ phone }) {
    await phone.signOut();
    await phone.signIn();
  },
  async 'a start'(world, round) {
    world.phone.kill();
    changeElsewhere(world, round);
    await world.phone.launch();
  },
  'changes elsewhere': changeElsewhere,
  'a broken socket'(world, round) {
    world.control.closeSockets(1006);
    changeElsewhere(world, round);
  },
  'an expired token'(world, round) {
    world.control.expireAccessTokens();
    world.control.closeSockets(4001);
    changeElsewhere(world, round);
  },
  'a restart of the machine'({ control }, round) {
    control.setMachineOnline(machineId, false);
    control.addMessage('chat', { id: `said${round}`, ts: Date.now(), payload: 'More' });
    control.setMachineOnline(machineId, true);
  },
  'a new installation on the machine'({ control }, round) {
    control.reinstallMachine(machineId);
    control.addMessage('chat', { id: `said${round}`, ts: Date.now(), payload: 'More' });
  },
  'a computer was installed anew'({ control }, round) {
    control.reinstallComputer(machineId);
    control.addMessage('chat', { id: `said${round}`, ts: Date.now(), payload: 'More' });
  },
  'a read mark': ({ phone }, round) =>
    void phone.engine
      .markSessionRead('chat', new Date(Date.now() + round * 1000).toISOString())
      .catch(() => {}),
  'a message'({ phone, control }) {
    control.scriptReply(machineId, []);
    const chat = phone.app.openChat('chat');
    void chat.say('Go').then(chat.close);
  },
};

/** Loses a request or a relay frame. Delays an answer for ever, so that the phone's request has no end. */
const faultOf = ({ kind }: Passage): Fate => (kind === 'answer' ? new Promise(() => {}) : 'drop');

test.each(Object.entries(OCCASIONS))(
  'has current data a minute after %s, whichever request, answer or frame fails',
  { timeout: 120_000 },
  async (_, happen) => {
    const world = await start();
    const { phone } = world;
    const tried = new Set<string>();
    // In each round, one more request, answer or frame fails, until each has failed once.
    for (let round = 0, isDone = false; !isDone; round += 1) {
      const seen: string[] = [];
      let failed = '';
      phone.disturb = (passage) => {
        const what = `${passage.kind} ${passage.name}`;
        seen.push(what);
        const which = `${what} #${seen.filter((earlier) => earlier === what).length}`;
        if (failed || tried.has(which)) return 'pass';
        failed = which;
        tried.add(which);
        return faultOf(passage);
      };
      await happen(world, round);
      await phone.pass(2000);
      phone.disturb = () => 'pass';
      await phone.pass(58_000);
      await expectCurrent(world, failed);
      isDone = !failed;
    }
    expect(tried.size).toBeGreaterThan(1);
  },
);

test.each([{ broken: 'all connections' }, { broken: 'all requests, but not the relay' }])(
  'sends fewer than 1,000 requests while $broken fail for an hour, and has current data a minute later',
  async ({ broken }) => {
    const world = await start();
    const { control, phone } = world;
    for (let index = 0; index < 20; index += 1) control.addRoom(userId, { name: `${index}` });
    phone.app.openRoom(userId, 'room');
    await phone.pass(2000);
    control.clearRequests();
    let sent = 0;
    phone.disturb = ({ kind }) => {
      if (kind === 'request') sent += 1;
      return kind === 'request' || broken === 'all connections' ? 'drop' : 'pass';
    };
    changeElsewhere(world, 1);
    if (broken === 'all connections') control.closeSockets(1006);
    phone.setActivity('background');
    phone.setActivity('active');
    await phone.pass(3_660_000);
    expect(sent + control.requests('relay.open').length).toBeLessThan(1000);
    phone.disturb = () => 'pass';
    await phone.pass(60_000);
    await expectCurrent(world, broken);
  },
);

test.each([
  ['a page of sessions', /sessions\?limit=100$/],
  ['the last page of sessions', /limit=100&before/],
  ['a page of a room', /messages\?after=0/],
])('stores all of %s, at whatever moment the app dies while storing it', async (page, url) => {
  const world = await start();
  const { phone } = world;
  let steps = 0;
  phone.disturb = (passage) => {
    if (passage.kind === 'answer' && url.test(passage.url ?? '')) phone.killAfter(steps);
    return 'pass';
  };
  await phone.app.db.clearAll();
  do {
    steps += 2;
    await phone.launch();
    await phone.idle();
  } while (!phone.isAlive);
  await expectCurrent(world, page);
  expect(steps).toBeGreaterThan(2);
});

test('setting the clock back delays neither a message nor a new conversation', async () => {
  const { control, phone, addSession } = await start();
  const chat = phone.app.openChat('chat');
  await phone.idle();
  control.next('chat.enqueue', { type: 'refuse', error: 'machine_offline' }, 2);
  control.next('session.history.sync', { type: 'refuse' });
  void chat.say('Go');
  addSession('new');
  await phone.idle();
  expect(control.received('chat')).toEqual([]);
  expect(phone.listed.some(({ id }) => id === 'new')).toBe(false);

  phone.clock.putBack(3_600_000);
  await phone.pass(10_000);
  expect(control.received('chat')).toMatchObject([{ text: 'Go' }]);
  expect(phone.listed.some(({ id }) => id === 'new')).toBe(true);
});

import { expect } from 'vitest';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY } from '@/model/agent/permissionPolicy';
import type { Spoiler } from '@/sync/testing/spoiler';
import { openWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId, machineId } = HOME;
const OTHER = 'machine_other';
const ROOMS = ['room_a', 'room_b'];
/** These two lists are requested together. If one of them is unreadable, the phone stores neither. */
const ROOM_LISTS = ['GET /rooms', 'GET /rooms/join-requests/mine'];
const THROWN = /(Type|Range)Error|SqliteError:|listener failed|crashed/;

/** A record at the service. It may be missing on the phone if one of its `sources` had a wrong value. */
interface Expected {
  name: string;
  sources: string[];
  /** If this machine had a wrong value, the phone may even remove the record. */
  machineId?: string;
}

const ignore = () => {};

async function setUp({ control, addSession, service }: World) {
  const { token } = control.signIn();
  const ask = async (path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const request = body && { method: 'POST', body: JSON.stringify(body) };
    return (await fetch(service.url + path, { headers, ...request })).json();
  };
  control.addMachine(userId, { id: OTHER });
  addSession('a');
  addSession('b', { machineId: OTHER });
  addSession('doomed');
  control.changeUserState('a', { pinned: true });
  control.setActivity('b', { runId: 'run', runPhase: 'thinking' });
  const ben = control.addAccount('+8613900000000', { id: 'ben', name: 'Ben' });
  for (const id of ROOMS) {
    control.addRoom(userId, { id, name: id });
    for (const text of ['One', 'Two']) control.addRoomMessage(id, 'Cy', text);
    control.requestToJoinRoom(control.addRoom(ben.id, { name: 'Closed' }), userId);
    const { agent } = await ask('/agents', {
      ...HOME,
      displayName: id,
      workDir: '/agent',
      runtimeAdapter: 'custom:demo',
      permissionPolicy: DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY,
    });
    await ask(`/agents/${agent.id}/sessions`, { assignmentIntentId: id });
  }

  return async function atService(): Promise<Expected[]> {
    const records: Expected[] = [];
    const expectList = async (path: string, ...sources: string[]) => {
      const answer = await ask(path);
      for (const { id, machineId } of Object.values(answer).find(Array.isArray) ?? []) {
        records.push({ name: id, sources: [id, ...sources], machineId });
      }
    };
    for (const path of ['/machines', '/projects', '/sessions', '/agents']) await expectList(path);
    for (const path of ROOM_LISTS) await expectList(path.slice('GET '.length), ...ROOM_LISTS);
    for (const id of ROOMS) await expectList(`/rooms/${id}/messages`, id, ...ROOM_LISTS);
    for (const { id, machineId, localReady } of control.sessions(userId)) {
      const names = localReady ? [`listed ${id}`, ...control.messages(id).map(({ id }) => id)] : [];
      for (const name of names) records.push({ name, sources: [id, machineId] });
    }
    return records;
  };
}

async function onPhone({ phone }: World): Promise<Set<string>> {
  const { db, personalSessionBodyStore: bodies, ...app } = phone.app;
  const sessions = await db.getSessionSyncTargets();
  const { rooms = [], pendingRequests = [] } = app.getRoomListSnapshot(userId) ?? {};
  const lists = await Promise.all([
    app.useMachinesStore.getState().machines,
    app.useProjectsStore.getState().projects,
    sessions,
    phone.listed.map(({ id }) => ({ id: `listed ${id}` })),
    rooms,
    pendingRequests,
    db.getAgents(userId),
    ...sessions.map(({ id }) => bodies.getMessages(userId, id)),
    ...ROOMS.map((id) => db.getRoomMessages(userId, id)),
  ]);
  return new Set(lists.flat().map(({ id }) => id));
}

/** Lets the phone read all lists. The list of agents is usually read by its screen, so the test reads it. */
async function catchUp({ phone }: World): Promise<void> {
  const { db, agentAccountClient } = phone.app;
  await phone.pass(1000);
  await agentAccountClient.listAgents().then((list) => db.replaceAgents(userId, list), ignore);
}

/** Causes all kinds of events and requests. */
async function play({ phone, control, addSession }: World): Promise<void> {
  const { app } = phone;
  const tell = (event: string, payload: Record<string, unknown>) =>
    control.sendEvent({ accountId: userId }, event, payload);
  app.useChatStore.getState().setSessionId('a');
  addSession('c');
  control.changeSession('b', { title: 'Renamed' });
  control.changeUserState('b', { manualUnread: true });
  control.setActivity('a', { runId: 'run', runPhase: 'tool_running' });
  control.addMessage('b', { id: 'b_live', ts: 1, payload: 'Done' });
  control.deleteSession('doomed');
  control.setMachineOnline(OTHER, true);
  control.addRoomMessage('room_a', 'Cy', 'Live');
  control.addRoom(userId, { name: 'New' });
  tell('session.update', { session: { id: 'b', indexRevision: 99 } });
  tell('machine.agents', { machineId: OTHER, agentList: ['claude'], agents: [{ type: 'claude' }] });
  tell('upgrade', { machineId, state: 'success', to: '9.0.0' });
  tell('machine.removed', { machineId: 'machine_gone' });
  const waiting = { id: 'q', sessionId: 'a', text: 'Next', createdAt: new Date().toISOString() };
  tell('session.queue.update', { queue: { sessionId: 'a', pending: [waiting] } });
  control.scriptReply(machineId, []);
  void app.openChat('a', { ports: { newMessageId: () => 'a_sent' } }).say('Go on');
  // Leaves out a project with a wrong id ("x"). The service would refuse it, and the phone would correctly
  // remove its sessions.
  const project = app.useProjectsStore.getState().projects.find(({ id }) => id !== 'x');
  if (project) await app.accountRuntime.loadProjectSessions(project.id).catch(ignore);
  await phone.pass(1000);
}

/**
 * Uses the app while the spoiler puts wrong values into the answers and frames that the phone receives, either
 * from the first sign-in on or from a later start on. Then starts the app once more without the spoiler. All
 * records without wrong values must be on the phone each time, and at the end all records.
 */
export async function spoiledRun(spoiler: Spoiler, from: 'first start' | 'later start') {
  const world = await openWorld({ manualClock: true });
  const { phone, control } = world;
  try {
    const atService = await setUp(world);
    let knownBefore = new Set<string>();
    const expectAllBut = async (excused: ReadonlySet<unknown>, when: string) => {
      const here = await onPhone(world);
      const missing = (await atService())
        .filter(({ name }) => !here.has(name))
        .filter(
          ({ sources, machineId }) => ![...sources, machineId].some((id) => spoiler.misled.has(id)),
        )
        // A record that the phone had before must stay, even if its new version had a wrong value.
        .filter(
          ({ name, sources }) => knownBefore.has(name) || !sources.some((id) => excused.has(id)),
        )
        .map(({ name }) => name);
      const thrown = phone.log.filter((line) => THROWN.test(line));
      const spoils = JSON.stringify([...spoiler.spoils].filter(([, spoil]) => spoil));
      expect({ missing, thrown }, `${when}, after ${spoils}`).toEqual({ missing: [], thrown: [] });
    };

    if (from === 'first start') phone.rewrite = spoiler.rewrite;
    await phone.signIn();
    await catchUp(world);
    if (from === 'later start') {
      knownBefore = await onPhone(world);
      phone.kill();
      control.addMessage('a', { id: 'a_missed', ts: 2, payload: 'Meanwhile' });
      for (const id of ROOMS) control.addRoomMessage(id, 'Cy', 'Meanwhile');
      phone.rewrite = spoiler.rewrite;
      await phone.launch();
      await catchUp(world);
    }
    await play(world);
    await expectAllBut(spoiler.victims, 'the same day');

    phone.kill();
    phone.rewrite = undefined;
    world.addSession('d');
    for (const id of ['a', 'b'])
      control.addMessage(id, { id: `${id}_last`, ts: 3, payload: 'Bye' });
    for (const id of ROOMS) control.addRoomMessage(id, 'Cy', 'Bye');
    await phone.launch();
    await catchUp(world);
    await expectAllBut(new Set(), 'the next start');
  } finally {
    await world.close();
  }
}

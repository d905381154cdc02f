import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import { filterProjectSessions } from '@/model/project/projectGroups';
import { isInternalSession, type Session } from '@/model/session/session';
import {
  isProjectVisibleSession,
  isSessionPinned,
  isWaitingWorker,
} from '@/model/session/sessionList';
import {
  countSessionUnreadVisibleMessages,
  countUnreadRooms,
} from '@/model/session/unreadMessages';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import { badNetwork, choose } from '@/sync/testing/seededRun';
import { openWorld, type World } from '@/sync/testing/startWorld';
import { TestPhone } from '@/sync/testing/testPhone';
import { HOME } from '../../../local-service/server';

const { machineId, userId } = HOME;
/** Set `RUNS` to search longer for a failure. */
const numRuns = Number(process.env.RUNS ?? 4);
const ROOM = 'room';
/** A session that a manager has created. */
const WORKER = 'sess_worker_0';
/** A worker of a named agent, which lists show only while it waits for the person. */
const AGENTS_WORKER = 'sess_worker_1';
/** Longer than the slowest regular comparison with the service. */
const CATCH_UP_MS = 150_000;
/** How long the person stays in a conversation or in the room. */
const LOOK_MS = 1500;
const HOUR_MS = 3_600_000;

const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0);

/** One of the person's two phones, with everything on its screens that counts unread messages. */
async function openDevice(phone: TestPhone) {
  /** The sessions that the tab bar counts. */
  let counted: readonly Session[] = [];

  /** Does what the components do that draw the numbers. */
  function showScreens(): void {
    const { app } = phone;
    app.pushStandIn.badges = [];
    app.keepIconBadgeUpToDate();
    const select = app.createUnreadSelector();
    const count = () => {
      const sessions = select(app.useSessionsStore.getState());
      if (sessions !== counted) void app.syncSessionUnreadProjection(sessions);
      counted = sessions;
    };
    app.useSessionsStore.subscribe(count);
    count();
  }

  showScreens();
  await phone.signIn();
  await phone.idle();
  return {
    phone,
    async launch(): Promise<void> {
      await phone.launch();
      showScreens();
    },
    numbers() {
      const { app, listed } = phone;
      const counts = app.getSessionUnreadCountSnapshot();
      const rooms = app.getRoomListSnapshot(userId)?.rooms ?? [];
      const projects = app.createProjectSummariser()(listed, new Map(), counts);
      const branches = app.createProjectBranches()({
        sessions: listed,
        records: [],
        machines: app.useMachinesStore.getState().machines,
        unreadCounts: counts,
        isPinned: () => false,
        expandedKeys: {},
        visibleSessionCounts: {},
      });
      const rows = filterProjectSessions(listed).map((session) => [
        session.id,
        { unread: counts.get(session.id), isPinned: isSessionPinned(session) },
      ]);
      return {
        rows: Object.fromEntries(rows),
        projects: sum(projects.map(({ unreadCount }) => unreadCount)),
        sidebar: sum(branches.map(({ unreadCount }) => unreadCount)),
        tabs: app.getUnreadNavigationSummary(counted, rooms, counts).tabs,
        icon: app.pushStandIn.badges.at(-1) ?? 0,
      };
    },
  };
}

type Device = Awaited<ReturnType<typeof openDevice>>;

/** What the person has done with a session. */
interface Deed {
  device: Device;
  /** How many replies the person has seen. */
  seen?: number;
  markedUnread?: boolean;
  pinned?: boolean;
}

async function startRun(world: World) {
  const { service, control, phone, addSession } = world;
  const ids = ['s0', 's1', WORKER];
  for (const id of ids) {
    // "s1" and the worker share a conversation of an agent. If the worker becomes internal, "s1" is hidden.
    addSession(id, { agentSessionId: id === 's0' ? 'own' : 'shared' });
    control.changeUserState(id, { pinned: false });
  }
  // Other internal sessions hide nothing.
  const hidden = { agentSessionId: 'own', nativeSessionVisibility: 'internal' } as const;
  addSession('internal', hidden);
  addSession(AGENTS_WORKER, { ...hidden, agentIdentityId: 'agent' });
  control.addRoom(userId, { id: ROOM, name: 'Room' });
  const second = new TestPhone(service, { manualClock: true });
  await second.launch();
  const devices = [await openDevice(phone), await openDevice(second)];
  return {
    ...world,
    ids: [...ids, AGENTS_WORKER],
    devices,
    deeds: new Map<string, Deed[]>(),
    /** The number of replies so far. Each has its number as its text. */
    replies: 0,
    /** The sessions that the person has left while the agent was about to finish its reply. */
    unsure: new Set<string>(),
    async pass(ms: number): Promise<void> {
      await Promise.all(devices.map((device) => device.phone.pass(ms)));
    },
    close: () => second.close(),
  };
}

type Run = Awaited<ReturnType<typeof startRun>>;
type Step = (run: Run, device: Device, pick: number) => unknown;

const note = ({ deeds }: Run, id: string, deed: Deed) =>
  deeds.set(id, [...(deeds.get(id) ?? []), deed]);

/** Returns a step that changes one of the sessions that the phone lists. */
const onRow =
  (act: (run: Run, device: Device, session: Session, pick: number) => unknown): Step =>
  (run, device, pick) => {
    const session = choose(
      device.phone.listed.filter(({ id }) => run.ids.includes(id)),
      pick,
    );
    return session && act(run, device, session, pick);
  };

/** What the person, the agents and the network may do. `pick` is a random number for details. */
const STEPS: Record<string, Step> = {
  reply(run, _, pick) {
    const id = choose(
      run.ids.filter((known) => run.control.session(known)),
      pick,
    );
    if (!id) return;
    run.replies += 1;
    const text = `reply ${run.replies}`;
    run.control.addMessage(id, { id: text, ts: Date.now() + run.replies, payload: text });
  },
  toggleUnread: onRow((run, device, session) => {
    const { app } = device.phone;
    const isUnread = !!app.getSessionUnreadCountSnapshot().get(session.id);
    note(run, session.id, {
      device,
      markedUnread: !isUnread,
      ...(isUnread && { seen: session.attentionCount ?? 0 }),
    });
    app.createSessionMarks(app.accountRuntime).toggleUnread(session);
  }),
  togglePin: onRow((run, device, session) => {
    const { app } = device.phone;
    note(run, session.id, { device, pinned: !isSessionPinned(session) });
    app.createSessionMarks(app.accountRuntime).togglePin(session);
  }),
  read: onRow(async (run, device, { id }) => {
    const { phone } = device;
    if (phone.activity !== 'active') return;
    const chat = phone.app.openChat(id);
    const confirm = () => {
      const { pendingPresentationToken: token } = chat.history.readMark.getState();
      if (token) chat.history.readMark.acknowledge(token);
    };
    chat.history.readMark.subscribe(confirm);
    confirm();
    await run.pass(LOOK_MS);
    const session = run.control.session(id);
    if (session && run.control.isBusy(id)) run.unsure.add(id);
    if (session && chat.rows().at(-1)?.content === session.lastMessagePreview) {
      note(run, id, { device, seen: session.attentionCount, markedUnread: false });
    }
    chat.close();
  }),
  /** The person starts a conversation and leaves at once. */
  async start(run, { phone }, pick) {
    const { app } = phone;
    if (run.ids.length > 5 || app.useMachinesStore.getState().machines.length === 0) return;
    const launch = {
      machineId,
      agentType: 'custom:demo',
      workDir: 'project',
      sessionMode: 'standard',
    } as const;
    const draft = app.buildLocalSessionDraft(launch, userId, `sess_${run.ids.length}`);
    run.ids.push(draft.id);
    await app.accountRuntime.persistSession(draft);
    app.useSessionsStore.getState().upsertSession(draft);
    run.replies += 1;
    run.control.scriptReply(machineId, [{ do: 'say', text: `reply ${run.replies}` }]);
    const chat = app.openChat(draft.id);
    void chat.say('Hello');
    if (pick % 2) await phone.idle();
    chat.close();
  },
  /** A worker asks the person something, or has got its answer. */
  ask({ control }, _, pick) {
    const runPhase = pick % 4 < 2 ? 'waiting_approval' : 'waiting_user_input';
    const updatedAt = new Date().toISOString();
    control.setActivity(pick % 2 ? WORKER : AGENTS_WORKER, { runId: 'run', runPhase, updatedAt });
  },
  answer: ({ control }, _, pick) => control.setActivity(pick % 2 ? WORKER : AGENTS_WORKER, null),
  hide: ({ control }) => control.changeSession(WORKER, { nativeSessionVisibility: 'internal' }),
  computer: ({ control }, _, pick) => control.setMachineOnline(machineId, pick % 2 > 0),
  network: (_, { phone }, pick) => phone.setOnline(pick % 2 > 0),
  clock: (_, { phone }, pick) => phone.clock.putBack(((pick % 5) - 2) * HOUR_MS),
  sleep: (_, { phone }) => phone.setActivity('background'),
  wake: (_, { phone }) => phone.setActivity('active'),
  async restart(_, { phone, launch }) {
    await phone.pass(1000);
    await launch();
  },
  say: ({ control }, _, pick) =>
    control.addRoomMessage(ROOM, 'Ben', 'Hello', { kind: pick % 2 ? 'system' : 'text' }),
  async readRoom({ pass }, { phone }) {
    const room = phone.app.openRoom(userId, ROOM);
    await pass(LOOK_MS);
    room.close();
  },
};

const NAMES = [
  ...Object.keys(STEPS),
  'reply',
  'reply',
  'toggleUnread',
  'toggleUnread',
  'read',
  'ask',
];

const plans = fc.record({
  networkSeed: fc.noBias(fc.nat()),
  disturbed: fc.constantFrom(0, 0, 0.1, 0.3),
  steps: fc.array(
    fc.noBias(
      fc.tuple(fc.constantFrom(...NAMES), fc.nat(1), fc.nat(99), fc.constantFrom(0, 0, 300, 4000)),
    ),
    { maxLength: 30, size: 'max' },
  ),
});

type Plan = typeof plans extends fc.Arbitrary<infer Value> ? Value : never;

/** The network is good again, and both phones hear what they have missed. */
async function catchUp({ control, devices, ids, pass }: Run): Promise<void> {
  for (const { phone } of devices) {
    phone.disturb = () => 'pass';
    if (!phone.isOnline) phone.setOnline(true);
    if (phone.activity !== 'active') phone.setActivity('active');
  }
  control.setMachineOnline(machineId, true);
  await pass(CATCH_UP_MS);
  const isBusy = () => ids.some((id) => control.session(id) && control.isBusy(id));
  await vi.waitUntil(() => !isBusy(), { interval: 2, timeout: 10_000 });
  await pass(CATCH_UP_MS);
}

/** What all screens and the icon have to show, by the service's own records. */
function expectedNumbers({ control }: Run): ReturnType<Device['numbers']> {
  const sessions = control.sessions(userId).filter(({ localReady }) => localReady);
  const listed = filterProjectSessions(sessions.filter(isProjectVisibleSession));
  const unread = listed.map((session) => countSessionUnreadVisibleMessages({ session }));
  const projects = sum(unread);
  const rooms = countUnreadRooms(control.rooms(userId));
  return {
    rows: Object.fromEntries(
      listed.map((session, at) => [
        session.id,
        { unread: unread[at], isPinned: isSessionPinned(session) },
      ]),
    ),
    projects,
    sidebar: projects,
    tabs: { projects, rooms, agents: 0 },
    icon: projects + rooms,
  };
}

/** What the person has decided last. Undefined if they have used both phones, which may have been offline. */
function decided(deeds: readonly Deed[], value: 'markedUnread' | 'pinned') {
  const deciding = deeds.filter((deed) => deed[value] !== undefined);
  const isFromOne = deciding.every(({ device }) => device === deciding[0]?.device);
  return isFromOne ? (deciding.at(-1)?.[value] ?? false) : undefined;
}

/** Checks that what the person has read is not unread, and that everything else is. */
function checkDeeds({ control, ids, deeds, unsure, devices }: Run): void {
  const asking = [WORKER, AGENTS_WORKER].filter((id) => control.session(id)?.activity);
  for (const { phone } of devices) {
    const counts = phone.app.getSessionUnreadCountSnapshot();
    expect(asking.filter((id) => !counts.get(id))).toEqual([]);
  }
  for (const id of ids) {
    const session = control.session(id);
    if (!session || isInternalSession(session) || unsure.has(id)) continue;
    const done = deeds.get(id) ?? [];
    const isNew = (session.attentionCount ?? 0) > Math.max(0, ...done.map(({ seen = 0 }) => seen));
    const isUnread = isNew || isWaitingWorker(session) || decided(done, 'markedUnread');
    const isPinned = decided(done, 'pinned');
    expect({
      id,
      isUnread: countSessionUnreadVisibleMessages({ session }) > 0,
      isPinned: isSessionPinned(session),
    }).toEqual({
      id,
      isUnread: isUnread ?? expect.anything(),
      isPinned: isPinned ?? expect.anything(),
    });
  }
}

async function live({ networkSeed, disturbed, steps }: Plan): Promise<void> {
  const world = await openWorld({ manualClock: true });
  const run = await startRun(world);
  const { devices, pass } = run;
  const chance = badNetwork(networkSeed, disturbed);
  for (const { phone } of devices) phone.disturb = chance;
  try {
    for (const [name, at, pick, pauseMs] of steps) {
      const device = devices[at];
      if (device) await STEPS[name]?.(run, device, pick);
      await pass(pauseMs);
    }
    await catchUp(run);
    const expected = expectedNumbers(run);
    for (const { numbers } of devices) expect(numbers()).toEqual(expected);
    checkDeeds(run);
    for (const { launch } of devices) await launch();
    await pass(1000);
    for (const { numbers } of devices) expect(numbers()).toEqual(expected);
  } finally {
    run.close();
    await world.close();
  }
}

it(
  'rows, projects, tabs, icon and sidebar of two phones agree with the service and with what was read',
  { timeout: timeFor(numRuns) },
  () => checkRuns(fc.asyncProperty(plans, live), numRuns),
);

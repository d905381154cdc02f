import { expect } from 'vitest';
import type { Session } from '@/model/session/session';
import { watchRuns } from '@/sync/testing/runWatch';
import { choose, LONGEST_DELAY_MS, scenario } from '@/sync/testing/seededRun';
import type { World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

interface Memory {
  /** The sessions that the steps act on. */
  ids: string[];
  /** Deletions that the app has reported as done. */
  deleted: Set<string>;
  /** The newest read time of each session that the app has reported as sent. */
  read: Map<string, string>;
  isGuestHere: boolean;
  /**
   * Whether the guest machine is removed for a while whenever the phone requests a page of old sessions. The
   * event about the removal is lost.
   */
  isGuestFickle: boolean;
  /** When the phone has last requested a page of old sessions (the backfill). */
  pageAskedAt: number;
  runs: ReturnType<typeof watchRuns>;
}

/** A machine that is removed from the account and added again, with its sessions. */
const GUEST = 'machine_guest';

/** The number of additional sessions. They are newer than the others, and fill a page of the newest sessions. */
const BYSTANDERS = 55;

/** The longest time in which a page of old sessions and then the list of machines can be fetched. */
const PAGE_CONFIRMED_MS = 4 * LONGEST_DELAY_MS;

const ignore = () => {};

function guestLeaves({ control }: World, memory: Memory): void {
  control.removeMachine(GUEST);
  memory.isGuestHere = false;
}

/**
 * Adds the guest machine again. Does nothing if the phone may have read a page of old sessions during the
 * machine's absence, but not yet the list of machines after it. Otherwise the phone could never notice the
 * absence.
 */
function guestReturns({ control, phone }: World, memory: Memory): void {
  const { machines, remoteResolved } = phone.app.useMachinesStore.getState();
  const isMissed = remoteResolved && !machines.some(({ id }) => id === GUEST);
  const isPageOpen = phone.clock.elapsed - memory.pageAskedAt < PAGE_CONFIRMED_MS;
  if (memory.isGuestHere || (isPageOpen && !isMissed)) return;
  control.addMachine(HOME.userId, { id: GUEST });
  memory.isGuestHere = true;
}

/** Returns a step that changes one of the sessions at the service. */
const elsewhere =
  (act: (world: World, id: string, pick: number) => void) =>
  (world: World, { ids }: Memory, pick: number) => {
    const id = choose(
      ids.filter((known) => !world.control.session(known)?.deletedAt),
      pick,
    );
    if (id) act(world, id, pick);
  };

/** Returns a step that changes one of the sessions that the phone shows. */
const here =
  (act: (world: World, memory: Memory, id: string, pick: number) => Promise<unknown>) =>
  (world: World, memory: Memory, pick: number) => {
    const session = choose(
      world.phone.listed.filter(({ id }) => memory.ids.includes(id)),
      pick,
    );
    if (session) act(world, memory, session.id, pick).catch(ignore);
  };

/** Sessions, machines and projects change on the phone and at the service. */
export const indexScenario = scenario<Memory>({
  setUp(world) {
    const { control, addSession } = world;
    const ids = ['s0', 's1', 's2', 's3'].map((id) => addSession(id).id);
    control.addMachine(HOME.userId, { id: GUEST });
    const lastActivityAt = '2020-01-01T00:00:00.000Z';
    control.addSession({
      ...HOME,
      machineId: GUEST,
      workDir: 'guest',
      id: 'guest',
      lastActivityAt,
    });
    for (let index = 0; index < BYSTANDERS; index += 1) {
      control.addSession({ ...HOME, workDir: 'project', id: `bystander${index}` });
    }
    return {
      ids,
      deleted: new Set(),
      read: new Map(),
      isGuestHere: true,
      isGuestFickle: false,
      pageAskedAt: 0,
      runs: watchRuns(world),
    };
  },

  steps: {
    add: ({ addSession }, { ids }) => void ids.push(addSession(`s${ids.length}`).id),
    rename: elsewhere(({ control }, id, pick) => control.changeSession(id, { title: `${pick}` })),
    renameMany({ control }, _, pick) {
      for (let index = 0; index < BYSTANDERS; index += 1) {
        control.changeSession(`bystander${index}`, { title: `${pick}` });
      }
    },
    /** The service reports the change twice: first with the whole record, then with only the changed field. */
    patch: elsewhere(({ control }, id, pick) => {
      const change = { modelId: pick % 3 ? `model${pick}` : null };
      const { indexRevision } = control.changeSession(id, change);
      const session = { id, indexRevision, ...change };
      control.sendEvent({ accountId: HOME.userId }, 'session.update', { session });
    }),
    /** Up to four changes in a row, as if the agent continued with the next message. */
    run: elsewhere(({ control }, id, pick) => {
      for (let index = pick % 4; index >= 0; index -= 1) {
        const runs = (pick + index) % 3 > 0;
        const activity = { runId: `run${pick}.${index}`, runPhase: 'thinking' } as const;
        control.setActivity(id, runs ? activity : null);
      }
    }),
    pinElsewhere: elsewhere(({ control }, id, pick) =>
      control.changeUserState(id, { pinned: pick % 3 > 0 }),
    ),
    markElsewhere: elsewhere(({ control }, id, pick) =>
      control.changeUserState(id, { manualUnread: pick % 3 > 0 }),
    ),
    deleteElsewhere: elsewhere(({ control }, id) => control.deleteSession(id)),
    machineStatus: ({ control }, _, pick) => control.setMachineOnline(HOME.machineId, pick % 3 > 0),
    guestMachine(world, memory, pick) {
      memory.isGuestFickle = pick % 3 > 0;
      if (memory.isGuestHere) guestLeaves(world, memory);
      else guestReturns(world, memory);
    },

    delete: here(async ({ phone }, { deleted }, id) => {
      await phone.engine.requestSessionDeletion(id, 'auto');
      deleted.add(id);
    }),
    read: here(async ({ phone }, { read }, id) => {
      const at = new Date(Date.now() + phone.clock.elapsed).toISOString();
      await phone.engine.markSessionRead(id, at);
      if (at > (read.get(id) ?? '')) read.set(id, at);
    }),
    pin: here(({ phone }, _, id, pick) => phone.engine.changeSession(id, { pinned: pick % 3 > 0 })),
    markUnread: here(({ phone }, _, id) => phone.engine.changeSession(id, { manualUnread: true })),
  },

  meddle(world, memory, { kind, name, url }) {
    const { clock } = world.phone;
    if (kind === 'request' && url?.startsWith('/sessions?limit=100')) {
      memory.pageAskedAt = clock.elapsed;
      if (memory.isGuestFickle && memory.isGuestHere) {
        guestLeaves(world, memory);
        clock.start(() => guestReturns(world, memory), PAGE_CONFIRMED_MS);
      }
    }
    return memory.isGuestFickle && name === 'machine.removed' ? 'drop' : undefined;
  },

  always({ phone }, { deleted, runs }) {
    expect(runs.steppedBack).toEqual([]);
    const ids = phone.listed.map(({ id }) => id);
    expect(ids).toEqual([...new Set(ids)]);
    expect(ids.filter((id) => deleted.has(id))).toEqual([]);
  },

  async atRest({ phone, control }, { deleted, read, isGuestHere }) {
    const summary = (sessions: Session[]) =>
      Object.fromEntries(
        sessions.map(({ id, title, modelId, indexRevision, activity, userState }) => [
          id,
          {
            title,
            modelId,
            indexRevision,
            run: activity?.runId,
            readAt: userState?.lastReadAt ?? null,
            isPinned: !!userState?.pinnedAt,
            isMarkedUnread: !!userState?.manualUnread,
          },
        ]),
      );
    const truth = control.sessions(HOME.userId).filter(({ id }) => isGuestHere || id !== 'guest');
    const ready = truth.filter(({ localReady }) => localReady);
    /** Ignores sessions that were created on the phone and that the service does not know or list yet. */
    const expectSame = (onPhone: Session[], atService: Session[]) => {
      const isAtService = ({ id }: Session) => atService.some((session) => session.id === id);
      const compared = onPhone.filter(
        (session) => !session.localCreationState || isAtService(session),
      );
      expect(summary(compared)).toEqual(summary(atService));
    };
    expectSame(await phone.app.db.getSessionSyncTargets(), truth);
    expectSame(phone.listed, ready);
    expect(truth.filter(({ id }) => deleted.has(id))).toEqual([]);
    for (const { id, userState } of truth) {
      expect((userState?.lastReadAt ?? '') >= (read.get(id) ?? '')).toBe(true);
    }
    const { machines } = phone.app.useMachinesStore.getState();
    const { projects } = phone.app.useProjectsStore.getState();
    const machineIds = new Set([HOME.machineId, ...(isGuestHere ? [GUEST] : [])]);
    expect(new Set(machines.filter(({ online }) => online).map(({ id }) => id))).toEqual(
      machineIds,
    );
    expect(new Set(projects.map(({ machineId }) => machineId))).toEqual(machineIds);
  },
});

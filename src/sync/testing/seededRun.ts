import fc from 'fast-check';
import type { Fate, Passage } from '@/sync/testing/phoneWire';
import { openWorld, type World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

/** Steps for one part of the app, for example rooms. A run mixes the steps of all scenarios. */
interface Scenario<Memory> {
  /** Runs before the sign-in. Returns an object in which the steps store what `atRest` needs. */
  setUp(world: World): Memory;
  /**
   * What a person, another device or a machine may do next. `pick` is a random number from which a step can
   * derive its details. A step must not wait for the app, which may die meanwhile.
   */
  steps: Record<string, (world: World, memory: Memory, pick: number) => void>;
  /** Called for each request, answer and frame while the network is bad. May decide what happens to it. */
  meddle?(world: World, memory: Memory, passage: Passage): Fate | undefined;
  /** Closes the scenario's open screens, because the person was signed out. */
  closeScreens?(world: World, memory: Memory): void;
  /** Checks that run after each step. */
  always?(world: World, memory: Memory): void;
  /**
   * Runs when the network is good again. Does what only a person can do, such as sending a failed message.
   */
  settle?(world: World, memory: Memory): Promise<void>;
  /** Compares phone and service at the end, and once more after another start of the app. */
  atRest(world: World, memory: Memory): Promise<void>;
}

/** Prepares a scenario for `seededRun`, which starts it with a new memory for each run. */
export const scenario = <Memory>({
  setUp,
  steps,
  meddle,
  closeScreens,
  always,
  settle,
  atRest,
}: Scenario<Memory>) => ({
  stepNames: Object.keys(steps),
  begin(world: World) {
    const memory = setUp(world);
    return {
      step: (name: string, pick: number) => steps[name]?.(world, memory, pick),
      meddle: (passage: Passage) => meddle?.(world, memory, passage),
      closeScreens: () => closeScreens?.(world, memory),
      always: () => always?.(world, memory),
      settle: () => settle?.(world, memory),
      atRest: () => atRest(world, memory),
    };
  },
});

export const choose = <Item>(items: readonly Item[], pick: number): Item | undefined =>
  items[pick % items.length];

const mishaps = scenario({
  setUp: () => ({ token: '', seenAt: 0 }),
  steps: {
    kill: ({ phone }, _, pick) => phone.killAfter(1 + (pick % 120)),
    breakSocket: ({ control }) => control.closeSockets(1006),
    /**
     * Does not expire a new token at once, because the user is signed out if a token is refused right after
     * its renewal.
     */
    expireToken({ control, phone }, { token, seenAt }) {
      if (token && phone.clock.elapsed - seenAt > LONGEST_DELAY_MS)
        control.expireAccessTokens(token);
    },
    sleep: ({ phone }) => phone.setActivity('background'),
    wake: ({ phone }) => phone.setActivity('active'),
    slowStore: ({ phone }, _, pick) => {
      phone.writeMs = (pick % 3) * 300;
    },
    slowDatabase: ({ phone }, _, pick) => {
      phone.databaseMs = (pick % 3) * 100;
    },
    /** A run has either a full disk or killed apps, not both (see `outlivesDisk`). */
    disk({ phone }, _, pick) {
      if (phone.outlivesDisk) phone.disk = pick % 3 > 0 ? 'full' : 'good';
    },
    network: ({ phone }, _, pick) => phone.setOnline(pick % 3 > 0),
  },
  always({ phone }, memory) {
    const token = phone.app.useAuthStore.getState().token ?? '';
    if (token !== memory.token) Object.assign(memory, { token, seenAt: phone.clock.elapsed });
  },
  atRest: async () => {},
});

const PAUSES_MS = [0, 0, 0, 50, 600, 3000, 20_000];
export const LONGEST_DELAY_MS = 4000;
/** Longer than the slowest retry of the client. */
export const REST_MS = 330_000;
const LONGEST_WRITE_MS = 1000;

/** Returns random numbers in [0, 1), always the same ones for a seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

/** Loses, cuts off, repeats or delays a `share` of all passages. Different delays also change the order. */
export function badNetwork(seed: number, share: number): () => Fate {
  const random = randomFrom(seed);
  return () => {
    if (random() >= share) return 'pass';
    const kind = random();
    if (kind < 0.2) return 'drop';
    if (kind < 0.3) return 'cut';
    return kind < 0.5 ? 'repeat' : Math.ceil(random() * LONGEST_DELAY_MS);
  };
}

/** Runs the scenarios' steps and mishaps, such as a killed app, in random order over a bad network. */
export function seededRun(given: ReturnType<typeof scenario>[]) {
  const scenarios = [mishaps, ...given];
  const names = scenarios.flatMap(({ stepNames }) => stepNames);
  const plans = fc.record({
    networkSeed: fc.noBias(fc.nat()),
    disturbed: fc.constantFrom(0, 0.1, 0.3, 0.6),
    outlivesDisk: fc.boolean(),
    steps: fc.array(
      fc.noBias(fc.tuple(fc.constantFrom(...names), fc.nat(999), fc.constantFrom(...PAUSES_MS))),
      { maxLength: 60, size: 'max' },
    ),
  });

  return fc.asyncProperty(plans, async ({ networkSeed, disturbed, outlivesDisk, steps }) => {
    const world = await openWorld({ manualClock: true });
    const { phone, control } = world;
    phone.outlivesDisk = outlivesDisk;
    const sides = scenarios.map(({ begin }) => begin(world));
    try {
      const chance = badNetwork(networkSeed, disturbed);
      phone.disturb = (passage) =>
        sides.flatMap((side) => side.meddle(passage) ?? [])[0] ?? chance();
      phone.onSignedOut = () => {
        for (const side of sides) side.closeScreens();
      };
      await phone.signIn();
      for (const [name, pick, pause] of steps) {
        if (!phone.isAlive) await phone.launch();
        for (const side of sides) side.step(name, pick);
        await phone.pass(pause);
        if (phone.isAlive) for (const side of sides) side.always();
      }

      phone.disturb = () => 'pass';
      phone.disk = 'good';
      phone.writeMs = phone.databaseMs = 0;
      // A step that kills the app may still be waiting for the slow store, and may then slow it down again. So
      // wait for this step, and undo both.
      await phone.pass(LONGEST_WRITE_MS);
      phone.killAfter(Number.POSITIVE_INFINITY);
      phone.writeMs = 0;
      if (!phone.isAlive) await phone.launch();
      // Reports only real changes, because each report makes the app fetch everything. The app has to catch up
      // without this help.
      if (!phone.isOnline) phone.setOnline(true);
      if (phone.activity !== 'active') phone.setActivity('active');
      control.setMachineOnline(HOME.machineId, true);
      await phone.pass(REST_MS);
      for (const side of sides) await side.settle();
      for (const side of sides) await side.atRest();
      await phone.launch();
      await phone.idle();
      for (const side of sides) await side.atRest();
    } finally {
      await world.close();
    }
  });
}

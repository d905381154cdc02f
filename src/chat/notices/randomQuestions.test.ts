import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import { shownQuestion, watchQuestions } from '@/chat/testing/questionWatch';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import type { Fate } from '@/sync/testing/phoneWire';
import { choose } from '@/sync/testing/seededRun';
import { openWorld, type World } from '@/sync/testing/startWorld';
import { TIME_STEPS } from '@/sync/testing/timeSteps';
import type { AgentStep, Question } from '../../../local-service/daemon/agent';
import { HOME } from '../../../local-service/server';

const { machineId } = HOME;
const numRuns = Number(process.env.RUNS ?? 8);
const RESPOND = 'agent.permission.respond';
const PULL = 'session.history.sync';
const MINUTE_MS = 60_000;
/** How late everything arrives from a slow machine, or from a slow service. */
const SLOW_MS = 6000;
/** This long after it has connected, the phone shows the open question. */
const CATCH_UP_MS = 11_000;
/** If the service goes on reporting a run that the computer has lost, the phone shows its question for this long. */
const LOST_MS = 12 * MINUTE_MS;

const question = (title: string): Question => ({ title, content: 'npm test' });
const ask = (title: string): AgentStep => ({ do: 'ask', ...question(title) });
const askAll = (...titles: string[]): AgentStep => ({
  do: 'askAll',
  questions: titles.map(question),
});
const say: AgentStep = { do: 'say', text: 'Good.' };
const TASKS: AgentStep[][] = [
  [ask('One'), say],
  [ask('One'), ask('Two')],
  [askAll('One', 'Two'), say],
  [ask('One'), say, askAll('Two', 'Three')],
];

/** `machineMs`, `serviceMs`: how late everything arrives that the machine or the service sends. */
const GOOD_NETWORK = { machineMs: 0, serviceMs: 0, losesNews: false };

/** The phone's clock fires shorter timers at once. */
const SHORTEST_MS = 10;

/** Returns a function that delays frames. None of them overtakes an earlier one. */
function inOrder({ clock }: World['phone']): (ms: number) => Fate {
  let latest = -1;
  return (ms) => {
    const now = clock.elapsed;
    if (ms === 0 && latest < now) return 'pass';
    latest = Math.max(latest, now + Math.max(ms, SHORTEST_MS));
    return latest - now;
  };
}

type Run = Awaited<ReturnType<typeof startRun>>;

/** Opens a chat on a phone. */
async function startRun(world: World) {
  const { phone, control } = world;
  world.addSession('a');
  const watch = watchQuestions(world);
  const network = { ...GOOD_NETWORK };
  const delayMachine = inOrder(phone);
  const delayService = inOrder(phone);
  phone.disturb = ({ kind, name }) => {
    if (kind !== 'received') return 'pass';
    const isFromMachine = name === 'res' || name.startsWith('session.body');
    if (isFromMachine) return delayMachine(network.machineMs);
    const isLost = network.losesNews && name.startsWith('session.');
    return isLost ? 'drop' : delayService(network.serviceMs);
  };
  await phone.signIn();
  await phone.idle();
  let chat = watch.open();
  await phone.idle();
  control.backUpComputer(machineId);
  const open = () => control.questions('a').filter(({ isOpen }) => isOpen);

  return {
    ...world,
    network,
    watch,
    alerts: () => chat.alerts,
    shown: () => shownQuestion(chat),
    /** The questions that the agent waits for. */
    open,
    /**
     * The questions that the phone may show. If one of several questions is answered elsewhere, the phone can't
     * hear of it before all of them are answered.
     */
    possible(): (string | undefined)[] {
      const rounds = open().map(({ round }) => round);
      const asked = control.questions('a').filter(({ round }) => rounds.includes(round));
      const ids = asked.map(({ permissionId }) => permissionId).filter((id) => !watch.over.has(id));
      return ids.length > 0 ? ids : [undefined];
    },
    /** Presses a button of the notice. */
    press(pick: number): void {
      const question = shownQuestion(chat);
      if (!question || question.isLocked) return;
      const optionId = pick % 3 ? 'allow_once' : 'reject_once';
      watch.answers.set(question.id, [...(watch.answers.get(question.id) ?? []), optionId]);
      void chat.choose(optionId);
    },
    reopenChat(): void {
      chat.close();
      chat = watch.open();
    },
    async restartApp(): Promise<void> {
      await phone.launch();
      chat = watch.open();
    },
  };
}

/** What may happen while the agent waits. `pick` is a random number for the details. */
const STEPS: Record<string, (run: Run, pick: number) => unknown> = {
  press: ({ press }, pick) => press(pick),
  pressAndPocket({ press, phone }, pick) {
    press(pick);
    phone.setActivity('background');
  },
  answerElsewhere({ control, open }, pick) {
    const question = choose(open(), pick);
    if (question) control.answer('a', question.permissionId, 'allow_elsewhere');
  },
  rephrase({ control, open }, pick) {
    const question = choose(open(), pick);
    if (question) control.rephrase('a', question.permissionId, { content: `rm -r ${pick}` });
  },
  refuseAnswer: ({ control }) => control.next(RESPOND, { type: 'refuse' }),
  loseAnswer: ({ control }, pick) =>
    control.next(RESPOND, { type: pick % 2 ? 'hang' : 'loseAnswer' }),
  refuseNews: ({ control }, pick) =>
    control.next(pick % 2 ? 'GET /sessions/activities' : PULL, { type: 'refuse' }, 1 + (pick % 5)),
  slowMachine({ network }, pick) {
    network.machineMs = pick % 2 ? SLOW_MS : 0;
  },
  slowService({ network }, pick) {
    network.serviceMs = pick % 2 ? SLOW_MS : 0;
  },
  loseNews({ network }, pick) {
    network.losesNews = pick % 2 > 0;
  },
  breakSocket: ({ control }) => control.closeSockets(1006),
  network: ({ phone }, pick) => phone.setOnline(pick % 2 > 0),
  machine: ({ control }, pick) => control.setMachineOnline(machineId, pick % 2 > 0),
  restartMachine: ({ control }) => control.restartMachine(machineId),
  restartDaemon: ({ control }) => control.restartDaemon(machineId),
  continueTasks: ({ control }) => control.continueTasks(machineId),
  reinstallComputer: ({ control }) => control.reinstallComputer(machineId),
  backUpComputer: ({ control }) => control.backUpComputer(machineId),
  /** The phone connects at once. If the agent wrote much before that, nothing would show that messages were lost. */
  restoreBackup(run) {
    run.control.restoreBackup(machineId);
    return catchUp(run);
  },
  sleep: ({ phone }) => phone.setActivity('background'),
  wake: ({ phone }) => phone.setActivity('active'),
  setClock: ({ phone }, pick) => TIME_STEPS.setClock(phone, pick),
  sleepLong: ({ phone }, pick) => TIME_STEPS.sleepLong(phone, pick),
  wrongMachineClock: ({ control }, pick) =>
    control.setMachineClock(machineId, ((pick % 5) - 2) * 6 * MINUTE_MS),
  restartApp: ({ restartApp }) => restartApp(),
  reopenChat: ({ reopenChat }) => reopenChat(),
  catchUp,
};

/** Connects the phone, and waits until both the agent and the phone wait for the person. */
async function catchUp({ control, phone, network, open, possible, shown }: Run): Promise<void> {
  control.clearFaults();
  control.continueTasks(machineId);
  Object.assign(network, GOOD_NETWORK);
  control.setMachineOnline(machineId, true);
  if (!phone.isOnline) phone.setOnline(true);
  if (phone.activity !== 'active') phone.setActivity('active');
  control.closeSockets(1006);
  for (let before: string | undefined; ; ) {
    const agentRests = () => open().length > 0 || !control.isBusy('a');
    await vi.waitUntil(agentRests, { interval: 1, timeout: 10_000 });
    const now = JSON.stringify(open());
    if (now === before && !shown()?.isLocked) break;
    before = now;
    await phone.pass(CATCH_UP_MS);
  }
  if (!control.isBusy('a') && control.session('a')?.activity) await phone.pass(LOST_MS);
  expect(possible(), 'the question on the screen').toContain(shown()?.id);
}

/**
 * The person answers while nothing else happens. Sometimes the phone goes into the pocket at once. If the question
 * is open, the answer must count, and there must be no warning.
 */
async function answerInPeace({ phone, open, press, shown, alerts }: Run, pick: number) {
  const openIds = () => open().map(({ permissionId }) => permissionId);
  const id = openIds().find((openId) => openId === shown()?.id);
  const warnings = alerts().length;
  press(pick);
  if (pick % 2) phone.setActivity('background');
  await phone.pass(CATCH_UP_MS);
  if (!id) return;
  expect(openIds()).not.toContain(id);
  if (pick % 2) phone.setActivity('active');
  await phone.pass(CATCH_UP_MS);
  expect(alerts().slice(warnings)).toEqual([]);
}

const PAUSES_MS = [0, 0, 0, 500, 500, 7000, 7000, 7000, 7000, 6 * MINUTE_MS];
const step = fc.tuple(
  fc.constantFrom(...Object.keys(STEPS)),
  fc.nat(99),
  fc.constantFrom(...PAUSES_MS),
);
const plans = fc.record({
  tasks: fc.noBias(fc.array(fc.constantFrom(...TASKS), { minLength: 1, maxLength: 4 })),
  steps: fc.array(fc.noBias(step), { maxLength: 16, size: 'max' }),
});

const run = fc.asyncProperty(plans, async ({ tasks, steps }) => {
  const world = await openWorld({ manualClock: true });
  const { phone, control } = world;
  try {
    const run = await startRun(world);
    const left = [...tasks];
    for (const [name, pick, pauseMs] of steps) {
      if (!control.isBusy('a') && left.length > 0) {
        control.scriptReply(machineId, left.shift() ?? []);
        control.say('a', 'Go');
        await phone.pass(100);
      }
      await STEPS[name]?.(run, pick);
      await phone.pass(pauseMs);
    }
    await catchUp(run);
    for (let answers = 0; run.open().length > 0; answers += 1) {
      expect(answers, 'how often the person answers').toBeLessThan(13);
      await answerInPeace(run, answers);
      await catchUp(run);
    }
    for (const { body } of control.requests(RESPOND)) {
      const { permissionId = '', optionId } = body as Record<string, string>;
      expect(run.watch.answers.get(permissionId)).toContain(optionId);
    }
    expect(run.watch.faults).toEqual([]);
  } finally {
    await world.close();
  }
});

const timeout = timeFor(numRuns);

it('shows an open question until it is answered, and never again', { timeout }, () =>
  checkRuns(run, numRuns),
);

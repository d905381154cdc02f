import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import type { OpenChat } from '@/chat/testing/openChat';
import { isStuck } from '@/chat/uploads/uploadTask';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import type { Fate, Passage } from '@/sync/testing/phoneWire';
import { openWorld, type World } from '@/sync/testing/startWorld';
import {
  interruptOnPhone,
  isTimeStep,
  lines,
  losesWrites,
  type TypedField,
  typeLines,
} from '@/sync/testing/typist';
import { HOME } from '../../../local-service/server';

const { userId, machineId } = HOME;
const numRuns = Number(process.env.RUNS ?? 8);
const timeout = timeFor(numRuns);
const ENQUEUE = 'chat.enqueue';
const ROOM = 'room';
const FINISH_UPLOAD = 'fs.transfer.finish';
/**
 * How long a message may wait while every answer is lost. The tests put the clock back by more than this, so
 * they fail if a message waits until the clock shows the old time again.
 */
const LONGEST_WAIT_MS = 15 * 60_000;

/** What happens to a request. A number is a delay in milliseconds. */
const fates = fc.array(
  fc.oneof(
    { weight: 6, arbitrary: fc.integer({ min: 0, max: 3000 }) },
    { weight: 2, arbitrary: fc.constantFrom('drop' as const, 'loseAnswer' as const) },
    { weight: 1, arbitrary: fc.constant('refuse' as const) },
  ),
  { maxLength: 8 },
);

/** Gives each send request the fate that was planned for it. */
function meddleWith(
  { control }: World,
  planned: readonly (number | 'drop' | 'loseAnswer' | 'refuse')[],
) {
  const left = [...planned];
  let isRefused = false;
  return ({ kind, name }: Passage): Fate => {
    if (kind !== 'sent' || name !== ENQUEUE) return 'pass';
    const fate = isRefused ? 'refuse' : (left.shift() ?? 0);
    if (typeof fate === 'number' || fate === 'drop') return fate;
    // The next request is refused too, because a message counts as refused only after the second refusal.
    if (fate === 'refuse') isRefused = !isRefused;
    control.next(ENQUEUE, { type: fate });
    return 'pass';
  };
}

/**
 * What differs between the surfaces: a phone's keyboard closes with each message, and its field may
 * report a sent text once more.
 */
const KEYBOARDS: Record<string, (chat: OpenChat, text: string) => void> = {
  phone(chat, text) {
    if (!chat.text()) chat.draft.focused();
    chat.draft.change(text);
  },
  desktop: (chat, text) => chat.draft.type(text),
};
const keyboard = fc.constantFrom(...Object.keys(KEYBOARDS));

/** Lets time pass until every message has reached the machine or the composer, and the agent is done. */
async function rest({ phone, control }: World, sessionId = 'a'): Promise<void> {
  const isUnsent = () =>
    phone.app.getChatOutboundMessages(userId, sessionId).some(({ messageId }) => !messageId);
  for (let waited = 0; waited === 0 || isUnsent(); waited += 5000) {
    expect(waited, 'how long a message waits').toBeLessThan(LONGEST_WAIT_MS);
    await phone.pass(5000);
  }
  await vi.waitUntil(() => !control.stopAgent(sessionId), { interval: 2, timeout: 10_000 });
  await phone.pass(60_000);
}

const received = ({ control }: World, sessionId = 'a') =>
  control.received(sessionId).map(({ text }) => text);

it('an agent receives what was entered, line by line, however late or lost the answers are', {
  timeout,
}, async () => {
  const run = fc.record({ keyboard, isAgentBusy: fc.boolean(), toType: lines, fates });
  const property = fc.asyncProperty(run, async ({ keyboard, isAgentBusy, toType, fates }) => {
    const world = await openWorld({ manualClock: true });
    const { phone, control } = world;
    try {
      world.addSession('a');
      await phone.signIn();
      await phone.idle();
      const chat = phone.app.openChat('a');
      await phone.idle();
      if (isAgentBusy) {
        control.scriptReply(machineId, [{ do: 'ask', title: 'Go on?', content: '' }]);
        await chat.say('work');
        await phone.idle();
      }
      phone.disturb = meddleWith(world, fates);
      const field: TypedField = {
        text: chat.text,
        change: (text) => KEYBOARDS[keyboard]?.(chat, text),
        enter: chat.actions.handleComposerSend,
        pass: phone.pass.bind(phone),
        hasRefused: () => chat.alerts.length > 0,
      };
      const entered = await typeLines(field, toType);

      const taken = () => received(world).slice(isAgentBusy ? 1 : 0);
      const inField = () =>
        chat
          .text()
          .split('\n\n')
          .map((line) => line.trim());
      await rest(world);
      if (!field.hasRefused()) expect([taken(), chat.text()]).toEqual([entered, '']);
      else {
        expect(taken()).toEqual(entered.slice(0, taken().length));
        // Below these lines is the line that was being typed when the person saw the refusal.
        expect([...taken(), ...inField()].slice(0, entered.length)).toEqual(entered);
      }
    } finally {
      await world.close();
    }
  });
  await checkRuns(property, numRuns);
});

/**
 * The file that is sent with a line, if any. Its upload takes a while and may be refused in the end.
 * `isFirst`: whether the file is added before the line is typed, and not after it.
 */
const files = fc.array(
  fc.option(
    fc.record({ isFirst: fc.boolean(), takesMs: fc.nat(20_000), isRefused: fc.boolean() }),
    { freq: 2 },
  ),
  { maxLength: 6 },
);

/** The text without references to files and without the breaks between messages that have returned. */
const letters = (text: string) => text.replace(/\[a\.txt\]\(<[^>]*>\)|\s/g, '');

it('all that was typed arrives once or stays in its chat, whatever happens between two keys', {
  timeout,
}, async () => {
  const run = fc.record({
    keyboard,
    toType: lines,
    fates,
    files,
    /** Before which interruption the agent is restarted, which gives it a new session. Null: never. */
    restartsBefore: fc.option(fc.nat(3)),
  });
  const property = fc.asyncProperty(run, async ({ keyboard, toType, fates, files, ...plan }) => {
    const world = await openWorld({ manualClock: true });
    const { phone, control } = world;
    try {
      control.addRoom(userId, { id: ROOM, name: 'Launch' });
      const agent = { displayName: 'a', machineId, runtimeAdapter: 'claude', workDir: 'project' };
      control.addAgent(userId, agent, 'a');
      let sessionId = control.addAgentToRoom(userId, 'a', ROOM, 'auto_follow');
      const workspace = { workspaceRoomId: ROOM, workspaceAgentIdentityId: 'a' };
      const open = () => phone.app.openChat(sessionId, { workspace });
      await phone.signIn();
      await phone.pass(1000);
      let chat = open();
      await phone.idle();
      const screen = {
        close: () => chat.close(),
        async open() {
          chat = open();
        },
      };

      const uploads = files.filter((file) => file !== null);
      const meddle = meddleWith(world, fates);
      phone.disturb = (passage) => {
        if (passage.kind !== 'sent' || passage.name !== FINISH_UPLOAD) return meddle(passage);
        const { takesMs = 0, isRefused } = uploads.shift() ?? {};
        if (isRefused) control.next(FINISH_UPLOAD, { type: 'refuse', error: 'disk_full' });
        return takesMs;
      };

      /** After writes were lost: what was typed since then. */
      let typed = '';
      let hasLost = false;
      /** What the agent received before it was restarted. */
      let taken = '';
      let line = 0;
      let interruptions = 0;
      function attach(): void {
        const readBytes = async () => new Uint8Array([line]);
        const file = { name: 'a.txt', mimeType: 'text/plain', size: 1, readBytes };
        void chat.uploads.addFiles([file]);
      }
      await typeLines(
        {
          text: () => chat.text(),
          change(text) {
            if (files[line]?.isFirst && !chat.text()) attach();
            typed += text.at(-1);
            KEYBOARDS[keyboard]?.(chat, text);
          },
          enter() {
            for (const task of chat.uploads.getState().uploadTasks)
              if (isStuck(task)) chat.uploads.cancelUpload(task.id);
            if (files[line]?.isFirst === false) attach();
            line += 1;
            return chat.actions.handleComposerSend();
          },
          pass: phone.pass.bind(phone),
          hasRefused: () => chat.alerts.length > 0,
          async interrupt(interruption) {
            if (!isTimeStep(interruption.what) && interruptions++ === plan.restartsBefore) {
              await rest(world, sessionId);
              taken += received(world, sessionId).join('');
              sessionId = control.restartRoomAgent(ROOM, 'a');
            }
            if (losesWrites(interruption)) {
              typed = '';
              hasLost = true;
            }
            await interruptOnPhone(phone, interruption, screen);
          },
        },
        // Of two equal texts that return only one is kept, so each line has a number.
        toType.map((given, index) => ({ ...given, text: `${given.text} #${index}` })),
      );
      await rest(world, sessionId);

      taken += received(world, sessionId).join('');
      const all = letters(taken + chat.text());
      const expected = letters(typed);
      // Of what was typed before writes were lost, some may be missing or be there twice.
      expect(hasLost ? all.slice(all.length - expected.length) : all).toBe(expected);
    } finally {
      await world.close();
    }
  });
  await checkRuns(property, numRuns);
});

import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import type { OpenChat } from '@/chat/testing/openChat';
import type { Fate, Passage } from '@/sync/testing/phoneWire';
import { seed } from '@/sync/testing/seed';
import { openWorld, type World } from '@/sync/testing/startWorld';
import { interruptOnPhone, lines, type TypedField, typeLines } from '@/sync/testing/typist';
import { HOME } from '../../../local-service/server';

const numRuns = Number(process.env.RUNS ?? 8);
const timeout = 60_000 + numRuns * 10_000;
const ENQUEUE = 'chat.enqueue';
const FINISH_UPLOAD = 'fs.transfer.finish';

/** What becomes of a request: a number delays its answer. */
const fates = fc.array(
  fc.oneof(
    { weight: 6, arbitrary: fc.integer({ min: 0, max: 3000 }) },
    { weight: 2, arbitrary: fc.constantFrom('drop' as const, 'loseAnswer' as const) },
    { weight: 1, arbitrary: fc.constant('refuse' as const) },
  ),
  { maxLength: 8 },
);

/** Gives each message the fate that was planned for it. */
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
    // It is sent once more before it counts as refused.
    if (fate === 'refuse') isRefused = !isRefused;
    control.next(ENQUEUE, { type: fate });
    return 'pass';
  };
}

/** Only here the two differ: a phone's keyboard goes with each message, and its field has echoes. */
const KEYBOARDS: Record<string, (chat: OpenChat, text: string) => void> = {
  phone(chat, text) {
    if (!chat.text()) chat.draft.focused();
    chat.draft.change(text);
  },
  desktop: (chat, text) => chat.draft.type(text),
};
const keyboard = fc.constantFrom(...Object.keys(KEYBOARDS));

/** Lets time pass until each message has got somewhere, and the agent has dealt with it. */
async function rest({ phone, control }: World): Promise<void> {
  const isUnsent = () =>
    phone.app.getChatOutboundMessages(HOME.userId, 'a').some(({ messageId }) => !messageId);
  do await phone.pass(5000);
  while (isUnsent());
  await vi.waitUntil(() => !control.stopAgent('a'), { interval: 2, timeout: 10_000 });
  await phone.pass(60_000);
}

const received = ({ control }: World) => control.received('a').map(({ text }) => text);

it('an agent receives what was entered, line by line, however late or lost the answers are', {
  timeout,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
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
        control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: '' }]);
        await chat.say('work');
        await phone.idle();
      }
      phone.disturb = meddleWith(world, fates);
      const field: TypedField = {
        text: chat.text,
        change: (text) => KEYBOARDS[keyboard]?.(chat, text),
        enter: chat.actions.handleComposerSend,
        pass: phone.pass.bind(phone),
        hasRefused: () => chat.told.length > 0,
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
        // Behind it stands what had been begun when the refusal was seen.
        expect([...taken(), ...inField()].slice(0, entered.length)).toEqual(entered);
      }
    } finally {
      await world.close();
    }
  });
  await fc.assert(property, { seed, numRuns, endOnFailure: true });
});

/** The file that goes with a line, if it has one: it takes so long, and may be refused in the end. */
const files = fc.array(
  fc.option(fc.record({ takesMs: fc.nat(20_000), isRefused: fc.boolean() }), { freq: 2 }),
  { maxLength: 6 },
);

/** Without what tells the files of a message, and the breaks between messages that came back. */
const letters = (text: string) => text.replace(/\[a\.txt\]\(<[^>]*>\)|\s/g, '');

it('all that was typed arrives once or stands in its chat, whatever comes between two keys', {
  timeout,
}, async () => {
  const run = fc.record({ keyboard, toType: lines, fates, files });
  const property = fc.asyncProperty(run, async ({ keyboard, toType, fates, files }) => {
    const world = await openWorld({ manualClock: true });
    const { phone, control } = world;
    try {
      world.addSession('a');
      await phone.signIn();
      await phone.idle();
      let chat = phone.app.openChat('a');
      await phone.idle();
      const screen = {
        close: () => chat.close(),
        async open() {
          chat = phone.app.openChat('a');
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

      let typed = '';
      let line = 0;
      await typeLines(
        {
          text: () => chat.text(),
          change(text) {
            typed += text.at(-1);
            KEYBOARDS[keyboard]?.(chat, text);
          },
          enter() {
            const name = 'a.txt';
            const readBytes = async () => new Uint8Array([line]);
            if (files[line++])
              void chat.uploads.addFiles([{ name, mimeType: 'text/plain', size: 1, readBytes }]);
            return chat.actions.handleComposerSend();
          },
          pass: phone.pass.bind(phone),
          hasRefused: () => chat.told.length > 0,
          interrupt: (interruption) => interruptOnPhone(phone, interruption, screen),
        },
        // The composer holds a text once that is typed again while it comes back.
        toType.map((given, index) => ({ ...given, text: `${given.text} ${index}` })),
      );
      await rest(world);

      expect(letters(received(world).join('') + chat.text())).toBe(letters(typed));
    } finally {
      await world.close();
    }
  });
  await fc.assert(property, { seed, numRuns, endOnFailure: true });
});

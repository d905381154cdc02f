import fc from 'fast-check';
import { expect, it, vi } from 'vitest';
import type { OpenChat } from '@/chat/testing/openChat';
import { seed } from '@/sync/testing/seed';
import { openWorld } from '@/sync/testing/startWorld';
import { lines, type TypedField, typeLines } from '@/sync/testing/typist';
import { HOME } from '../../../local-service/server';

const numRuns = Number(process.env.RUNS ?? 8);
const ENQUEUE = 'chat.enqueue';

/** What becomes of a request: a number delays its answer. */
const fates = fc.array(
  fc.oneof(
    { weight: 6, arbitrary: fc.integer({ min: 0, max: 3000 }) },
    { weight: 2, arbitrary: fc.constantFrom('drop' as const, 'loseAnswer' as const) },
    { weight: 1, arbitrary: fc.constant('refuse' as const) },
  ),
  { maxLength: 8 },
);

/** Only here the two differ: a phone's keyboard goes with each message, and its field has echoes. */
const KEYBOARDS: Record<string, (chat: OpenChat, text: string) => void> = {
  phone(chat, text) {
    if (!chat.text()) chat.draft.focused();
    chat.draft.change(text);
  },
  desktop: (chat, text) => chat.draft.type(text),
};

const run = fc.record({
  keyboard: fc.constantFrom(...Object.keys(KEYBOARDS)),
  isAgentBusy: fc.boolean(),
  toType: lines,
  fates,
});

it('an agent receives what was entered, line by line, however late or lost the answers are', {
  timeout: 60_000 + numRuns * 10_000,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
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
      const left = [...fates];
      let isRefused = false;
      phone.disturb = ({ kind, name }) => {
        if (kind !== 'sent' || name !== ENQUEUE) return 'pass';
        const fate = isRefused ? 'refuse' : (left.shift() ?? 0);
        if (typeof fate === 'number') return fate;
        if (fate === 'drop') return fate;
        // It is sent once more before it counts as refused.
        if (fate === 'refuse') isRefused = !isRefused;
        control.next(ENQUEUE, { type: fate });
        return 'pass';
      };
      const field: TypedField = {
        text: chat.text,
        change: (text) => KEYBOARDS[keyboard]?.(chat, text),
        enter: chat.actions.handleComposerSend,
        pass: phone.pass.bind(phone),
        hasRefused: () => chat.told.length > 0,
      };
      const entered = await typeLines(field, toType);

      const received = () => control.received('a').map(({ text }) => text);
      const taken = () => received().slice(isAgentBusy ? 1 : 0);
      const inField = () =>
        chat
          .text()
          .split('\n\n')
          .map((line) => line.trim());
      const isUnsent = () =>
        phone.app.getChatOutboundMessages(HOME.userId, 'a').some(({ messageId }) => !messageId);
      do await phone.pass(5000);
      while (isUnsent());
      await vi.waitUntil(() => !control.stopAgent('a'), { interval: 2, timeout: 10_000 });
      await phone.pass(60_000);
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

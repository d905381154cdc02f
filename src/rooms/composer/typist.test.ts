import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Client } from '@/sync/testing/buildClient';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import type { Fate, Passage } from '@/sync/testing/phoneWire';
import { openWorld, type World } from '@/sync/testing/startWorld';
import {
  type Interruption,
  interruptOnPhone,
  lines,
  losesWrites,
  type TypedField,
  typeLines,
} from '@/sync/testing/typist';
import { HOME } from '../../../local-service/server';
import type { RoomComposerModel } from './roomComposerModel';

const { userId } = HOME;
const ROOM = 'room';
const GUEST = '+8613900000009';
/** Set `RUNS` for a longer search. */
const numRuns = Number(process.env.RUNS ?? 5);
/** Only there to end a run that hangs. */
const timeout = timeFor(numRuns);

interface Composing {
  composer: RoomComposerModel;
  close(): void;
}

interface Surface {
  on: string;
  path: string;
  open(app: Client): Composing | Promise<Composing>;
  /** What happens there in place of a phone's interruption. */
  toOwn?(interruption: Interruption): Interruption;
}

const surfaces: Surface[] = [
  {
    on: 'a phone',
    path: `/rooms/${ROOM}/messages`,
    open: (app) => app.openRoom(userId, ROOM),
  },
  {
    on: 'a desktop',
    path: `/rooms/${ROOM}/messages`,
    open: (app) => app.openDesktopRoom(userId, ROOM),
  },
  {
    on: "a guest's page",
    path: '/room-browser/messages',
    open: (app) => app.openGuestRoom(GUEST, ROOM),
    // A guest's text is lost when the page is closed or another guest signs in. Here, the page
    // stays open, and the guest only loses access to the room for a while. The device does not sleep
    // either, because a guest's access ends after eight hours.
    toOwn: ({ what, ...given }) => ({ ...given, what: what === 'setClock' ? what : 'leave' }),
  },
];

/**
 * What happens to a request. The request or its answer is lost, or the answer is cut off, or the phone repeats
 * the request by itself, or the service refuses the request, or both request and answer are delayed by this many
 * milliseconds. The longest delays exceed every time-out.
 */
const fates = fc.array(
  fc.oneof(
    { weight: 6, arbitrary: fc.nat(12_000) },
    fc.constantFrom('lose request', 'lose answer', 'cut', 'repeat', 'refuse'),
  ),
  { minLength: 1, maxLength: 8 },
);
type Planned = typeof fates extends fc.Arbitrary<infer Value> ? Value : never;

function meddleWith({ control }: World, post: string, planned: Planned) {
  let requests = 0;
  return ({ kind, name }: Passage): Fate => {
    if (name !== post) return 'pass';
    const fate = planned[(kind === 'request' ? requests++ : requests - 1) % planned.length];
    if (typeof fate === 'number') return fate;
    if (kind === 'answer') {
      if (fate === 'lose answer') return 'drop';
      return fate === 'cut' || fate === 'repeat' ? fate : 'pass';
    }
    if (fate === 'refuse') control.next(post, { type: 'refuse', status: 403 });
    return fate === 'lose request' ? 'drop' : 'pass';
  };
}

/** Writes in a room. Resolves to the messages that arrived and the text left in the field. */
async function write(
  { path, open }: Surface,
  planned: Planned,
  type: (field: Required<TypedField>) => Promise<unknown>,
) {
  const world = await openWorld({ manualClock: true });
  const { phone, control } = world;
  try {
    control.addRoom(userId, { id: ROOM, name: 'Plans' });
    control.addRoomMember(ROOM, control.addAccount(GUEST, { name: 'Ben' }).id);
    await phone.signIn();
    await phone.idle();
    let room = await open(phone.app);
    await phone.idle();
    const screen = {
      close: () => room.close(),
      async open() {
        room = await open(phone.app);
      },
    };
    const state = () => room.composer.getState();
    phone.disturb = meddleWith(world, `POST ${path}`, planned);
    await type({
      text: () => state().text,
      change: (text) => room.composer.change(text),
      enter: () => room.composer.submit(),
      pass: (ms) => phone.pass(ms),
      hasRefused: () => state().notice !== null,
      interrupt: (interruption) => interruptOnPhone(phone, interruption, screen),
    });
    const rest = async () => {
      // The last Enter takes effect only after a moment.
      do await phone.pass(1000);
      while (state().entered.length > 0);
      await phone.pass(60_000);
    };
    await rest();
    phone.disturb = () => 'pass';
    // A person who reads that a text was not sent, or that this is not certain, sends it again.
    if (state().notice === 'failed' || state().notice === 'unconfirmed') {
      await room.composer.submit();
      await rest();
    }
    const arrived = control
      .roomMessages(ROOM)
      .flatMap((message) => (message.kind === 'system' ? [] : message.text));
    const { text, notice } = state();
    return { arrived, text, notice };
  } finally {
    await world.close();
  }
}

test.each(surfaces)(
  'text typed on $on arrives as typed, once and in order',
  { timeout },
  async (surface) => {
    const property = fc.asyncProperty(lines, fates, async (toType, planned) => {
      let entered: string[] = [];
      const { arrived, text, notice } = await write(surface, planned, async (field) => {
        entered = await typeLines({ ...field, interrupt: undefined }, toType);
      });
      // If a failure was noticed while a line was being typed, that line arrives after the entered
      // ones. It is not compared.
      expect(arrived.slice(0, entered.length)).toEqual(entered);
      expect([text, notice]).toEqual(['', null]);
    });
    await checkRuns(property, numRuns);
  },
);

const letters = (text: string) => text.replace(/\s/g, '');

test.each(surfaces)(
  'all text typed on $on arrives once or is in the field, whatever happens between two keys',
  { timeout },
  async (surface) => {
    const property = fc.asyncProperty(lines, fates, async (toType, planned) => {
      /** After writes were lost: what was typed since then. */
      let typed = '';
      let hasLost = false;
      const { arrived, text, notice } = await write(surface, planned, (field) =>
        typeLines(
          {
            ...field,
            change(text) {
              typed += letters(text.slice(-1));
              field.change(text);
            },
            interrupt(given) {
              const interruption = surface.toOwn?.(given) ?? given;
              if (losesWrites(interruption)) {
                typed = '';
                hasLost = true;
              }
              return field.interrupt(interruption);
            },
          },
          // With its number, no line can be mistaken for another line with the same text.
          toType.map((line, index) => ({ ...line, text: `${line.text} ${index}` })),
        ),
      );
      const taken = letters(arrived.join(''));
      const left = letters(text);
      // The notice says that the first part of the text in the field has already reached the room.
      // This part is not counted twice.
      const repeated = notice === 'sentBefore' ? taken.length + left.length - typed.length : 0;
      const all = taken + left.slice(hasLost ? 0 : repeated);
      // Of what was typed before writes were lost, some may be missing or be there twice.
      expect(hasLost ? all.slice(all.length - typed.length) : all).toBe(typed);
    });
    await checkRuns(property, numRuns);
  },
);

import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Client } from '@/sync/testing/buildClient';
import { seed } from '@/sync/testing/seed';
import { startWorld } from '@/sync/testing/startWorld';
import { lines, typeLines } from '@/sync/testing/typist';
import { HOME } from '../../../local-service/server';

const { userId } = HOME;
const GUEST = '+8613900000009';
/** `RUNS` searches for longer. */
const numRuns = Number(process.env.RUNS ?? 10);
/** Only ends a run that hangs. */
const RUN_MS = 5000;

type Composing = Pick<ReturnType<Client['openRoom']>, 'composer' | 'close'>;

const surfaces: {
  on: string;
  path(roomId: string): string;
  open(app: Client, roomId: string): Composing | Promise<Composing>;
}[] = [
  {
    on: 'a phone',
    path: (roomId) => `/rooms/${roomId}/messages`,
    open: (app, roomId) => app.openRoom(userId, roomId),
  },
  {
    on: 'a desktop',
    path: (roomId) => `/rooms/${roomId}/messages`,
    open: (app, roomId) => app.openDesktopRoom(userId, roomId),
  },
  {
    on: "a guest's page",
    path: () => '/room-browser/messages',
    open: (app, roomId) => app.openGuestRoom(GUEST, roomId),
  },
];

/** What becomes of a request: answered late, lost on either way, never answered, or refused. */
const fates = fc.array(
  fc.oneof(
    { weight: 6, arbitrary: fc.nat(3000) },
    fc.constantFrom('lose request', 'lose answer', 'keep silent', 'refuse'),
  ),
  { minLength: 1, maxLength: 8 },
);
/** Longer than anybody waits for an answer. */
const SILENCE_MS = 20_000;

test.each(surfaces)(
  'what is typed on $on arrives as typed, once and in order',
  {
    timeout: numRuns * RUN_MS + 60_000,
  },
  async ({ path, open }) => {
    const { phone, control } = await startWorld({ manualClock: true });
    const guest = control.addAccount(GUEST, { name: 'Ben' });
    await phone.signIn();
    let rooms = 0;

    const property = fc.asyncProperty(lines, fates, async (toType, planned) => {
      const roomId = `room_${++rooms}`;
      const post = `POST ${path(roomId)}`;
      control.addRoom(userId, { id: roomId, name: roomId });
      control.addRoomMember(roomId, guest.id);
      await phone.idle();
      const { composer, close } = await open(phone.app, roomId);
      await phone.idle();

      let requests = 0;
      phone.disturb = ({ kind, name }) => {
        if (name !== post) return 'pass';
        const fate = planned[(kind === 'request' ? requests++ : requests - 1) % planned.length];
        if (kind === 'request') {
          if (fate === 'refuse') control.next(post, { type: 'refuse', status: 403 });
          return fate === 'lose request' ? 'drop' : 'pass';
        }
        if (fate === 'lose answer') return 'drop';
        return fate === 'keep silent' ? SILENCE_MS : typeof fate === 'number' ? fate : 'pass';
      };
      const entered = await typeLines(
        {
          text: () => composer.getState().text,
          change: composer.change,
          enter: composer.submit,
          pass: (ms) => phone.pass(ms),
          hasRefused: () => composer.getState().notice !== null,
        },
        toType,
      );
      while (composer.getState().entered.length > 0) await phone.pass(1000);
      phone.disturb = () => 'pass';
      const { text, notice } = composer.getState();
      close();

      const arrived = control
        .roomMessages(roomId)
        .flatMap(({ kind, text }) => (kind === 'system' ? [] : text));
      const standing = entered.slice(arrived.length).join('\n');
      expect([...arrived, text.slice(0, standing.length)]).toEqual([
        ...entered.slice(0, arrived.length),
        standing,
      ]);
      expect(notice).toBe(standing ? 'failed' : null);
    });
    process.stdout.write(`SEED=${seed}\n`);
    await fc.assert(property, { seed, numRuns });
  },
);

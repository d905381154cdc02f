import { expect, test, vi } from 'vitest';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

const { userId, machineId } = HOME;
const ROOM = 'room';
const SURFACES = ['openRoom', 'openDesktopRoom'] as const;

/** The phone has stored a group of people. Then the app was closed. */
async function startWithStoredGroup(open: (typeof SURFACES)[number]) {
  const { phone, control } = await startWorld({ manualClock: true });
  control.addRoom(userId, { id: ROOM, name: 'Plans' });
  await phone.signIn();
  phone.app[open](userId, ROOM);
  await phone.pass(5000);
  phone.kill();
  const askConsent = vi.fn(async () => false);
  return {
    phone,
    control,
    openAgain: () => phone.app[open](userId, ROOM, askConsent),
    /** How often the person was asked about AI, and whether the message has arrived. */
    result: () => [
      askConsent.mock.calls.length,
      control.roomMessages(ROOM).some(({ text }) => text === 'On my way'),
    ],
  };
}

test.each(
  SURFACES.flatMap((open) => [
    { open, joining: 'an agent', delay: 3000, questions: 1 },
    { open, joining: 'a person', delay: 3000, questions: 0 },
    // Nobody knows whether an agent is in the room.
    { open, joining: 'a person', delay: 60_000, questions: 1 },
  ]),
)(
  'if $joining joins a group of people while the app is closed, and the members need $delay ms to arrive, the first message causes $questions questions about AI ($open)',
  async ({ open, joining, delay, questions }) => {
    const { phone, control, openAgain, result } = await startWithStoredGroup(open);
    if (joining === 'an agent') {
      const seed = { displayName: 'Ada', machineId, runtimeAdapter: 'claude', workDir: '~' };
      control.addAgent(userId, seed, 'ada');
      control.addAgentToRoom(userId, 'ada', ROOM, 'auto_follow');
    } else control.addRoomMember(ROOM, control.addAccount('+8613900000009', { name: 'Ben' }).id);
    phone.disturb = ({ kind, name }) =>
      kind === 'answer' && name === `GET /rooms/${ROOM}/members` ? delay : 'pass';
    await phone.launch();
    const { composer } = openAgain();
    composer.change('On my way');
    void composer.submit();
    await phone.pass(20_000);
    expect(result()).toEqual([questions, questions === 0]);
  },
);

test.each(SURFACES)(
  'a message to a group of people that was opened in a long tunnel leaves at once after the tunnel (%s)',
  async (open) => {
    const { phone, openAgain, result } = await startWithStoredGroup(open);
    phone.disturb = () => 'drop';
    await phone.launch();
    const { composer } = openAgain();
    await phone.pass(300_000);
    phone.disturb = () => 'pass';
    composer.change('On my way');
    void composer.submit();
    await phone.pass(2000);
    expect(result()).toEqual([0, true]);
  },
);

test.each(SURFACES)(
  'a message to a group of people leaves after a short tunnel, although the person has left the room meanwhile (%s)',
  async (open) => {
    const { phone, openAgain, result } = await startWithStoredGroup(open);
    phone.disturb = () => 'drop';
    await phone.launch();
    const { composer, close } = openAgain();
    await phone.pass(300);
    composer.change('On my way');
    void composer.submit();
    await phone.pass(300);
    close();
    phone.disturb = () => 'pass';
    await phone.pass(20_000);
    expect(result()).toEqual([0, true]);
  },
);

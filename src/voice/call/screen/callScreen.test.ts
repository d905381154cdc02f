import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { revokeAiDataConsents } from '@/consent/aiDataConsent';
import type { AuthUser } from '@/model/account/authUser';
import { drawnDialogs } from '@/platform/dialogs/drawnDialogs';
import { useAuthStore } from '@/service/sign-in/authStore';
import { NOTHING_OPEN, scriptedCall } from '@/voice/call/testing/scriptedCall';
import { createVoiceChiefController, isMinimized } from '@/voice/call/voiceChiefController';
import { createCallScreen } from './callScreen';

const pass = () => vi.advanceTimersByTimeAsync(0);
const user = (id: string) => ({ id }) as AuthUser;

let world: ReturnType<typeof scriptedCall>;
let controller: ReturnType<typeof createVoiceChiefController>;

beforeEach(() => {
  vi.useFakeTimers();
  useAuthStore.setState({ user: user('ann'), token: 'first' });
  world = scriptedCall();
  controller = createVoiceChiefController(world.ports);
});
afterEach(() => {
  controller.stop();
  vi.useRealTimers();
});

function openScreen(consent: Promise<boolean> = Promise.resolve(true), isAskedFor = true) {
  if (isAskedFor) controller.askForCall();
  const ports = { askConsent: vi.fn(() => consent), leave: vi.fn() };
  const screen = createCallScreen(controller, { projectHint: 'atlas' }, ports);
  return { ...ports, ...screen, blur: screen.focus() };
}

async function calling() {
  const screen = openScreen();
  await pass();
  await world.answer();
  return screen;
}

test.each(['declined', 'hung up', 'minimised', 'left'])(
  'no call starts if the person has %s instead of giving the consent',
  async (how) => {
    const screen = openScreen(Promise.resolve(how !== 'declined'));
    if (how === 'hung up') void screen.hangUp();
    if (how === 'minimised') screen.minimize();
    if (how === 'left') screen.blur();
    await pass();
    expect(world.wire.sockets).toEqual([]);
    expect(isMinimized(controller.getState())).toBe(false);
    expect(screen.leave).toHaveBeenCalledTimes(how === 'left' ? 0 : 1);
  },
);

test('a screen that a link has opened neither asks for the consent nor calls until its button is pressed', async () => {
  const earlier = openScreen(Promise.resolve(false));
  // The second half of a double tap on the call button.
  controller.askForCall();
  earlier.blur();
  const screen = openScreen(Promise.resolve(true), false);
  await pass();
  expect(screen.getState().isOffered).toBe(true);
  expect(screen.askConsent).not.toHaveBeenCalled();
  expect(world.openResources()).toEqual(NOTHING_OPEN);

  void screen.begin();
  await pass();
  await world.answer();
  expect(screen.getState().isOffered).toBe(false);
  expect(world.sent('start')).toMatchObject([{ projectHint: 'atlas' }]);
});

test('a call whose screen was left has a bubble, and the next screen shows the same call', async () => {
  (await calling()).blur();
  expect(isMinimized(controller.getState())).toBe(true);

  const again = openScreen();
  controller.startCall({ projectHint: 'atlas', reason: undefined });
  expect(isMinimized(controller.getState())).toBe(false);
  expect(again.askConsent).not.toHaveBeenCalled();
  expect(world.sent('start')).toMatchObject([{ projectHint: 'atlas' }]);
  expect(world.wire.sockets).toHaveLength(1);

  await Promise.all([again.hangUp(), again.hangUp()]);
  again.blur();
  expect(again.leave).toHaveBeenCalledTimes(1);
  expect(world.sent('end')).toHaveLength(1);
  expect(controller.getState().call).toBeUndefined();
});

test('a covered screen whose call has ended closes only when it is in front again', async () => {
  const screen = await calling();
  screen.blur();
  world.wire.latest.says({ type: 'status', state: 'ended' });
  await pass();
  expect(isMinimized(controller.getState())).toBe(false);
  expect(screen.leave).not.toHaveBeenCalled();

  screen.focus();
  await pass();
  expect(screen.leave).toHaveBeenCalledTimes(1);
  expect(world.openResources()).toEqual(NOTHING_OPEN);
});

const REFUSAL = { type: 'error', message: 'No credit' };
const END = { type: 'status', state: 'ended' };

test.each([
  ['minimised', [REFUSAL, REFUSAL], 1],
  ['minimised', [REFUSAL, END], 1],
  ['open', [REFUSAL], 0],
  ['open', [REFUSAL, END], 1],
  ['open', [REFUSAL, { type: 'hang_up', delayMs: 0 }], 1],
  ['open', [END], 0],
])('with the screen %s, %j leads to %i dialogs', async (screen, frames, dialogs) => {
  drawnDialogs.setState({ stack: [] });
  const { blur } = await calling();
  if (screen === 'minimised') blur();
  for (const frame of frames) world.wire.latest.says(frame);
  await pass();
  expect(drawnDialogs.getState().stack.map(({ message }) => message)).toEqual(
    Array(dialogs).fill('No credit'),
  );
});

test('a renewed token opens a new socket, and the call continues', async () => {
  const screen = await calling();
  world.wire.latest.says({ type: 'input_transcript', text: '在吗' });
  useAuthStore.setState({ token: 'second' });
  await world.answer();
  world.audio.hears();
  expect(world.wire.latest.url.searchParams.get('token')).toBe('second');
  expect(world.wire.latest.sentBinary).toHaveLength(1);
  expect(world.openResources()).toMatchObject({ sockets: 1, microphones: 1 });
  expect(world.sent('end')).toEqual([]);
  expect(screen.getState().call?.getState().transcripts).toHaveLength(1);
});

test('withdrawing the consent hangs up', async () => {
  (await calling()).blur();
  await revokeAiDataConsents('ann');
  await pass();
  expect(world.sent('end')).toHaveLength(1);
  expect(controller.getState().call).toBeUndefined();
  expect(world.openResources()).toEqual(NOTHING_OPEN);
});

test.each([
  ['signing out', { user: null, token: null }],
  ['another account', { user: user('bob'), token: 'of bob' }],
])('%s ends the call', async (_, signIn) => {
  (await calling()).blur();
  useAuthStore.setState(signIn);
  await pass();
  expect(world.wire.sockets).toHaveLength(1);
  expect(controller.getState().call).toBeUndefined();
  expect(world.openResources()).toEqual(NOTHING_OPEN);
});

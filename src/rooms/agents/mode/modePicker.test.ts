/*
 * Drives the mode picker's model in a simulated room whose next answer can be refused, altered or
 * lost, and checks which mode and failure the picker then shows. Each test starts with open(),
 * which puts agent a in the room and waits for the first load.
 */
import { expect, test, vi } from 'vitest';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';

const PATCH = 'PATCH /rooms/*/agent-mode';

/**
 * The mode is returned as a function because the picker's state is replaced on a change; a value
 * read here would stay at the first one.
 */
async function open() {
  const world = await roomWorld({ inRoom: ['a'] });
  const sessionId = world.bindingOf('a')?.kivoSessionId ?? '';
  const target = { roomId: ROOM, agentIdentityId: 'a', sessionId };
  const picker = world.models.createModePicker(world.ports, target);
  await picker.start();
  return { ...world, picker, mode: () => picker.getState().member?.ownBinding?.activationMode };
}

test('a choice is sent to the service, shown when the service has accepted it, and reported to other screens', async () => {
  const { picker, mode, control, phone, sent } = await open();
  control.next(PATCH, { type: 'refuse', status: 409 });
  await picker.choose('paused');
  expect([mode(), picker.getState().failure]).toEqual([
    'auto_follow',
    'spaces_agent_mode_update_failed',
  ]);

  control.silenceSockets();
  const onRefresh = vi.fn();
  phone.app.subscribeAgentRefresh(onRefresh);
  control.setRoomAgentMode(ROOM, 'a', 'mention_only');
  control.next(PATCH, { type: 'alter', answer: { activationMode: 7 } });
  await picker.choose('paused');
  expect([mode(), picker.getState().failure]).toEqual(['paused', null]);
  expect(onRefresh).toHaveBeenCalledOnce();

  // The mode is already 'paused', so this choice returns before a request is sent. That is why the
  // count at the end is three: the refused, the altered and the lost one.
  await picker.choose('paused');
  control.next(PATCH, { type: 'loseAnswer' });
  const choosing = picker.choose('auto_follow');
  await phone.pass(16_000);
  await choosing;
  expect([mode(), picker.getState().failure]).toEqual(['auto_follow', null]);
  expect(sent(PATCH)).toHaveLength(3);
});

// The target keeps the session id from the opening, so after the restart no member matches both
// agent and session.
test('an agent that got another session meanwhile is not shown', async () => {
  const { picker, control } = await open();
  control.restartRoomAgent(ROOM, 'a');
  await picker.load();
  expect(picker.getState()).toMatchObject({ member: null, loadFailed: true });
});

test('a late answer changes nothing for the next account', async () => {
  const { picker, mode, switchAccountDuring, control } = await open();
  const call = `PATCH /rooms/${ROOM}/members/${picker.getState().member?.id}/agent-mode`;
  await switchAccountDuring(call, () => picker.choose('paused'));
  expect(mode()).toBe('auto_follow');
  expect(control.requests()).toEqual([]);
});

/*
 * Runs the room agent commands of the desktop host in a simulated world and checks which sessions
 * and bindings are left. Each test builds its own world with `open`, then uses `control` to script
 * the machine and service, and `phone` to disturb requests and let time pass. Targets are read
 * before a fault is set up, so the old session's id is still known afterwards.
 */
import { expect, test } from 'vitest';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';
import { HOME } from '../../../../local-service/server';

const RESTART = 'room.agent.restart-managed';
const BIND = 'room.agent.bind-managed';

async function open(inRoom: string[] = ['a']) {
  const world = await roomWorld({ inRoom });
  const commands = world.phone.app.desktopHost.syncCommands;
  // The `async` wrapper matters: `operationsOnce` throws its busy error directly, and here that
  // becomes a rejected promise which the tests can catch.
  const command = async (name: string, input: object) => commands[`room.agent.${name}`]?.(input);
  // Reads the ids as they are now. A target that is used again after a restart therefore still
  // names the old session, as a repeated request from a window would.
  const target = async (operationId: string) => {
    const agent = { roomId: ROOM, agentIdentityId: 'a' };
    const { member, binding, session } = (await command('get', agent)) as Record<
      'member' | 'binding' | 'session',
      { id: string }
    >;
    return {
      ...agent,
      operationId,
      memberId: member.id,
      bindingId: binding.id,
      sessionId: session.id,
    };
  };
  return { ...world, command, target };
}

test('if a restart gets no answer, a repeated request finishes the restart, with only one new session', async () => {
  const { command, target, control, phone, sessionsOf, bindingOf } = await open();
  const restart = await target('once');
  control.next(RESTART, { type: 'hang' });
  // The error is caught before time passes, so the rejection is already handled when it comes.
  const lost = command('restart', restart).catch((error) => error.message);
  await phone.pass(121_000);
  expect(await lost).toBe('room_agent_result_unknown');
  const answer = { previousSessionId: restart.sessionId };
  // The first of these calls runs the restart again, because `operationsOnce` forgets a failed
  // outcome. The second gets the remembered answer.
  expect(await command('restart', restart)).toMatchObject(answer);
  expect(await command('restart', restart)).toMatchObject(answer);
  await phone.idle();
  // The exact list matters: a session left over from the lost attempt would be a second entry.
  expect(sessionsOf('a')).toEqual([bindingOf('a')?.kivoSessionId]);
  expect(sessionsOf('a')).not.toContain(restart.sessionId);
});

test('if a repeated restart gets no answer either, the session that the first attempt created is kept', async () => {
  const { command, target, control, phone, sessionsOf, bindingOf } = await open();
  const restart = await target('once');
  const tryOnce = () => command('restart', restart).catch((error) => error.message);
  // The machine restarts the agent. Its answer is lost, and so is every later question about the result.
  control.next(RESTART, { type: 'loseAnswer' });
  // The restart itself gets through, but other requests whose names start with "room." are
  // dropped, so the result can't be looked up.
  phone.disturb = ({ name }) => (name.startsWith('room.') && name !== RESTART ? 'drop' : 'pass');
  const first = tryOnce();
  await phone.idle();
  phone.disturb = () => 'drop';
  await phone.pass(160_000);
  expect(await first).toBe('room_agent_result_unknown');

  phone.disturb = () => 'pass';
  await phone.pass(60_000);
  // The second attempt loses its connection before it can ask the machine.
  const release = phone.hold('answer', 'POST /agents/a/sessions');
  const second = tryOnce();
  await phone.idle();
  control.closeSockets(4003);
  await expect.poll(() => phone.openSockets).toBe(0);
  // With reads dropped, the second attempt can't find out what the first one did.
  phone.disturb = ({ name }) => (name.startsWith('GET') ? 'drop' : 'pass');
  release();
  await phone.pass(60_000);
  expect(await second).toBe('room_agent_result_unknown');
  // The agent may already use the session of the first attempt, so the second must not discard it.
  // While no restart has been undone, both attempts create their session under the same id,
  // `once:a:0`.
  expect(sessionsOf('a')).toContain(bindingOf('a')?.kivoSessionId);
});

test('a restart loads the machines if they are not known yet', async () => {
  const { command, target, sessionsOf, phone } = await open();
  const restart = await target('early');
  // `restart` must load the machines before it checks whether the session's machine can be
  // reached.
  phone.app.useMachinesStore.setState({ machines: [] });
  await command('restart', restart);
  await phone.idle();
  expect(sessionsOf('a')).not.toContain(restart.sessionId);
});

test('a restart that the machine refuses changes nothing, and can be tried again', async () => {
  const { command, target, control, phone, sessionsOf, bindingOf } = await open();
  const restart = await target('again');
  control.next(RESTART, { type: 'refuse', error: 'room_agent_session_running' });
  await expect(command('restart', restart)).rejects.toThrow('room_agent_session_running');
  // The refused attempt must leave no new session behind.
  expect(sessionsOf('a')).toEqual([restart.sessionId]);
  // The scripted refusal applied to one request only, so the same target now succeeds.
  await command('restart', restart);
  await phone.idle();
  expect(sessionsOf('a')).toEqual([bindingOf('a')?.kivoSessionId]);
  expect(sessionsOf('a')).not.toContain(restart.sessionId);
});

test.each(['restart', 'remove'])(
  'a second %s is refused until the first has ended',
  async (action) => {
    const { command, target } = await open();
    // The operation ids differ, so the second request isn't taken for a repeat of the first. Both
    // have the same room and agent, which is what makes them collide.
    const [first, second] = [await target('first'), await target('second')];
    const running = command(action, first);
    await expect(command(action, second)).rejects.toThrow('room_agent_busy');
    await running;
  },
);

test('if adding the second agent fails, the first stays in the room, and a retry adds only the second', async () => {
  const { command, control, sessionsOf } = await open([]);
  const agents = ['a', 'b'].map((agentIdentityId) => ({
    agentIdentityId,
    activationMode: 'mention_only',
  }));
  const addition = { operationId: 'add', roomId: ROOM, agents };
  // Scripted answers are used in order: agent `a` takes this one and is added, and agent `b` gets
  // the refusal.
  control.next(BIND, { type: 'wait', ms: 0 });
  control.next(BIND, { type: 'refuse', error: 'machine_busy' });
  const half = await command('add', addition);
  expect(half).toMatchObject({
    completed: [{ agentIdentityId: 'a' }],
    pendingAgentIds: ['b'],
    failure: { agentIdentityId: 'b', recovery: 'retry' },
  });
  const whole = (await command('add', addition)) as { completed: object[] };
  expect(whole).toMatchObject({ completed: [{ agentIdentityId: 'a' }, { agentIdentityId: 'b' }] });
  // Equal ids show that agent `a` was found among the room's members and not bound a second time.
  expect(whole.completed[0]).toEqual((half as typeof whole).completed[0]);
  expect([sessionsOf('a').length, sessionsOf('b').length]).toEqual([1, 1]);
});

test('adding an agent to a dissolved room creates no session', async () => {
  const { command, control, sessionsOf } = await open([]);
  control.changeRoom(ROOM, { status: 'archived' });
  const agents = [{ agentIdentityId: 'a', activationMode: 'paused' }];
  const answer = await command('add', { operationId: 'add', roomId: ROOM, agents });
  // `recovery` is "retry" for errors that are neither a refusal by the service nor a sign that the
  // agent may still join.
  expect(answer).toMatchObject({ completed: [], failure: { recovery: 'retry' } });
  expect(sessionsOf('a')).toEqual([]);
});

test('adding an agent can be retried if the machine was offline, but not if the room is forbidden', async () => {
  const { command, control, phone } = await open([]);
  const agents = [{ agentIdentityId: 'a', activationMode: 'paused' }];
  const addition = { operationId: 'add', roomId: ROOM, agents };
  control.setMachineOnline(HOME.machineId, false);
  await phone.pass(1000);
  // Not awaited yet, because the command settles only while the phone's time passes.
  const adding = command('add', addition);
  await phone.pass(16_000);
  expect(await adding).toMatchObject({ failure: { recovery: 'retry' } });
  control.forbidRoom(ROOM);
  // `add` doesn't go through `once`, so the same operation id checks the room again and meets the
  // new refusal.
  expect(await command('add', addition)).toMatchObject({ failure: { recovery: 'blocked' } });
});

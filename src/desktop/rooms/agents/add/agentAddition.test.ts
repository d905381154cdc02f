import { expect, onTestFinished, test, vi } from 'vitest';
import { addDesktopRoomAgents } from '@/desktop/rooms/agents/desktopRoomAgentPort';
import { hostWorld, ROOM } from '@/desktop/rooms/testing/hostWorld';
import { useAuthStore } from '@/service/sign-in/authStore';
import { createAgentAdditions } from './agentAddition';

const both = ['a', 'b'].map((agentIdentityId) => ({
  agentIdentityId,
  activationMode: 'mention_only' as const,
}));

test('if only some agents were added, a retry adds the others, and none twice', async () => {
  const { control, commanded, sessionsOf } = await hostWorld();
  const additions = createAgentAdditions(addDesktopRoomAgents, vi.fn());
  control.next('room.agent.bind-managed', { type: 'wait', ms: 0 });
  control.next('room.agent.bind-managed', { type: 'refuse', error: 'machine_busy' });
  await additions.get(ROOM).submit(both);
  additions.release(ROOM);
  const again = additions.get(ROOM);
  expect(again.getState()).toMatchObject({
    sent: both,
    busy: false,
    error: 'machine_busy',
    result: { completed: [{ agentIdentityId: 'a' }], pendingAgentIds: ['b'] },
  });
  await again.submit(both.slice(1));
  expect(commanded('room.agent.add')).toHaveLength(1);

  await Promise.all([again.retry(), again.retry()]);
  await again.retry();
  const [first, second, ...more] = commanded('room.agent.add');
  expect(second).toEqual(first);
  expect(more).toEqual([]);
  expect([sessionsOf('a').length, sessionsOf('b').length]).toEqual([1, 1]);
  additions.release(ROOM);
  expect(additions.get(ROOM).getState().sent).toEqual([]);
});

test.each([
  ['an agent listed twice', { completed: [], pendingAgentIds: ['a', 'a'] }],
  ['pending agents, but no reason', { completed: [], pendingAgentIds: ['a', 'b'] }],
  [
    'a failure of an added agent',
    {
      completed: [{ agentIdentityId: 'a', sessionId: 's', memberId: 'm', bindingId: 'b' }],
      pendingAgentIds: ['b'],
      failure: { agentIdentityId: 'a', code: '', recovery: 'retry' },
    },
  ],
  [
    'an added agent without its session',
    { completed: [{ agentIdentityId: 'a' }], pendingAgentIds: ['b'] },
  ],
])('an answer with %s leaves the outcome unknown', async (_, value) => {
  const command = vi.fn(async () => ({ ok: true, value }));
  vi.stubGlobal('vantorelDesktop', { sync: { command, getState() {}, subscribe() {} } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const request = { operationId: 'o', roomId: 'r', agents: both };
  await expect(addDesktopRoomAgents(request)).rejects.toThrow('room_agent_result_unknown');
});

test('an addition goes on after its page was left, and only a failure is told and shown again', async () => {
  const { control, sessionsOf } = await hostWorld();
  const tellFailure = vi.fn();
  const additions = createAgentAdditions(addDesktopRoomAgents, tellFailure);
  control.next('room.agent.bind-managed', { type: 'refuse', error: 'machine_busy' });
  const addition = additions.get(ROOM);
  const leave = addition.focus();
  const adding = addition.submit(both);
  leave();
  await adding;
  expect(tellFailure.mock.calls).toEqual([['spaces_manage_action_failed']]);
  expect(additions.get(ROOM)).toBe(addition);

  await addition.retry();
  expect([sessionsOf('a').length, sessionsOf('b').length]).toEqual([1, 1]);
  expect(tellFailure).toHaveBeenCalledOnce();
  expect(additions.get(ROOM).getState().sent).toEqual([]);
});

test('a blocked addition is not sent again, and is not shown to the next account', async () => {
  const failure = { agentIdentityId: 'a', code: 'gone', recovery: 'blocked' as const };
  const add = vi.fn(async () => ({ completed: [], pendingAgentIds: ['a', 'b'], failure }));
  const additions = createAgentAdditions(add, vi.fn());
  const addition = additions.get(ROOM);
  await addition.submit(both);
  await addition.retry();
  expect(add).toHaveBeenCalledOnce();
  useAuthStore.setState({ user: { id: 'other', name: 'Ben' } as never });
  onTestFinished(() => useAuthStore.setState({ user: null }));
  expect(additions.get(ROOM).getState().sent).toEqual([]);
});

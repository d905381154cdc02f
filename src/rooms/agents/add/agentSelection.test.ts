import { expect, test, vi } from 'vitest';
import { anAgent } from '@/agents/testing/agentFixtures';
import { createAgentSelection } from './agentSelection';

test('a submitted selection is locked, and its agents are pending until they are in the room', async () => {
  const [b, c] = [anAgent('b'), anAgent('c')] as const;
  const ports = { onDescriptionMissing: vi.fn(), onLimitReached: vi.fn() };
  const selection = createAgentSelection('r', {
    ...ports,
    accountId: 'me',
    isSignedIn: () => true,
    listAgents: async () => [anAgent('a'), b, c],
    getRoom: async () => ({
      room: { status: 'active', limits: { maxAgentsPerMember: 2 } } as never,
    }),
    listMembers: async () => [],
  });
  await selection.load('a');
  selection.toggle(b);
  selection.toggle(c);
  expect(ports.onLimitReached).toHaveBeenCalledExactlyOnceWith(2);
  expect(selection.derive()).toMatchObject({ isFull: true, isLocked: false });

  selection.chooseMode('b', 'paused');
  const progress = { sent: selection.derive().pending, addedIds: ['a'] };
  selection.toggle(b, progress);
  selection.chooseMode('b', 'auto_follow');
  expect(selection.derive(progress)).toMatchObject({
    isLocked: true,
    pending: [{ agentIdentityId: 'b', activationMode: 'paused' }],
  });
});

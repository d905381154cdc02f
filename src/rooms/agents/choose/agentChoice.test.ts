/*
 * Runs the agent choice against a simulated room, first with a refused request and then with a
 * successful one.
 */
import { expect, test, vi } from 'vitest';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';

// Each row holds the agents in the room, the requested id and the ids expected in `onChosen`. In
// the last row "c" is not in the room, and the only agent "a" is not opened in its place.
test.each([
  [['a'], '', ['a']],
  [['a', 'b'], '', []],
  [['a', 'b'], 'b', ['b']],
  [['a'], 'c', []],
])(
  'with the agents %j in the room, the parameter "%s" opens %j',
  async (inRoom, agentIdentityId, chosen) => {
    const { models, ports, control } = await roomWorld({ inRoom });
    const onChosen = vi.fn();
    const choice = models.createAgentChoice(
      { ...ports, listMembers: ports.rooms.listMembers },
      { roomId: ROOM, agentIdentityId },
      onChosen,
    );
    control.next('GET /rooms/*/members', { type: 'refuse', status: 500 });
    await choice.load();
    expect(choice.getState().status).toBe('failed');
    await choice.load();
    expect(choice.getState().agents.map((agent) => agent.agentIdentityId)).toEqual(inRoom);
    // Covers both loads, so it also shows that the failed one chose nothing.
    expect(onChosen.mock.calls.map(([agent]) => agent.agentIdentityId)).toEqual(chosen);
  },
);

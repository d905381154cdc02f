/*
 * Tests the removal of an agent from a room against a simulated service, with refused and lost
 * answers, a restart during the dialog and a change of account.
 */
import { expect, test, vi } from 'vitest';
import { started } from '@/agents/testing/agentFixtures';
import type { RoomMember } from '@/model/room/room';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';

const REMOVE = 'DELETE /rooms/*/members/*';

/**
 * The model gets `inputs` through a function, so a test can exchange `inputs.members` while a
 * removal is under way. It must be started, because `onMembersUpdated` is called only while the
 * page is shown.
 */
async function open() {
  const world = await roomWorld({ inRoom: ['a'] });
  const members = await world.ports.rooms.listMembers(ROOM);
  const inputs = { members, editable: true, onMembersUpdated: vi.fn() };
  const dialogs = { confirm: vi.fn(async () => true), onFailed: vi.fn() };
  const myAgents = started(world.models.createMyAgents(world.ports, ROOM, () => inputs, dialogs));
  const agent = members.find(({ principalType }) => principalType === 'agent') as RoomMember;
  return { ...world, inputs, dialogs, agent, remove: () => myAgents.remove(agent) };
}

test('a failed removal is reported and can be repeated; a lost answer is no failure', async () => {
  const { remove, control, dialogs, inputs, agent } = await open();
  control.next(REMOVE, { type: 'refuse' });
  await remove();
  expect(inputs.onMembersUpdated).not.toHaveBeenCalled();
  control.next(REMOVE, { type: 'loseAnswer' });
  await remove();
  // The single call stems from the refused request. The lost answer adds none, and the agent still
  // leaves the list.
  expect(dialogs.onFailed).toHaveBeenCalledOnce();
  const others = inputs.members.filter((member) => member !== agent);
  expect(inputs.onMembersUpdated).toHaveBeenCalledExactlyOnceWith(others);
});

test('an agent that gets another session while the confirmation dialog is open is not removed', async () => {
  const { remove, control, dialogs, inputs, ports, sent } = await open();
  // The restart happens before the dialog answers yes. The agent passed to `remove` then carries
  // the old session and no longer matches the new list.
  dialogs.confirm.mockImplementation(async () => {
    control.restartRoomAgent(ROOM, 'a');
    inputs.members = await ports.rooms.listMembers(ROOM);
    return true;
  });
  await remove();
  expect(sent(REMOVE)).toEqual([]);
});

test('a late answer shows nothing to the next account', async () => {
  const { remove, switchAccountDuring, dialogs, inputs, agent } = await open();
  await switchAccountDuring(`DELETE /rooms/${ROOM}/members/${agent.id}`, remove);
  // Both lists of calls are joined, so one comparison shows that neither an error nor a new member
  // list came through.
  expect([...dialogs.onFailed.mock.calls, ...inputs.onMembersUpdated.mock.calls]).toEqual([]);
});

import { expect, onTestFinished, test, vi } from 'vitest';
import { deleteAgentWorkspace } from '@/agents/agentChanges';
import {
  anAgent,
  fakeAgentPorts,
  holdNext,
  machineWith,
  NOT_FOUND,
  settle,
  started,
} from '@/agents/testing/agentFixtures';
import { forgetListAnswers, noteListAnswer } from '@/model/account/listAnswers';
import type { AgentSessionLink } from '@/model/agent/agent';
import { publishAgentRefreshEvent } from '@/model/agent/agentEvents';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { getAgentListSnapshot } from '@/model/stores/agentListSnapshot';
import { aMachine } from '@/projects/testing/accountFixtures';
import { createAgentList } from './agentList';
import {
  formatAgentRoomParticipationCompact,
  getAgentRoomParticipationSummary,
  resolveAgentCreation,
  resolveAgentCreationAvailability,
} from './agentListRules';

const link = (id: string) => ({ id, machineId: 'X', lastActivityAt: '', title: '' });
const a = anAgent('a', { updatedAt: '2026-02-01T00:00:00Z', sessions: [link('s1'), link('s2')] });
const b = anAgent('b', { updatedAt: '2026-01-01T00:00:00Z', machineId: 'Y' });

function openList(ports = fakeAgentPorts(a, b)) {
  const tell = vi.fn();
  const list = started(createAgentList(ports, tell));
  const shown = () => list.getState().agents.map(({ id, pinnedAt }) => (pinnedAt ? `${id}*` : id));
  return { ...ports, ports, list, tell, shown };
}

test('the stored agents show after a failed request, and a reconnection loads them again', async () => {
  const ports = fakeAgentPorts(a, b);
  const read = holdNext(ports.local.getAgents);
  ports.client.listAgents.mockRejectedValueOnce(new Error('offline'));
  const { list, shown } = openList(ports);
  list.focus();
  await settle();
  expect(list.getState()).toMatchObject({ initialLoadPending: true, refreshFailed: false });
  await read([a]);
  expect(shown()).toEqual(['a']);
  publishRoomSyncRequest('relay-reconnect');
  await settle();
  expect(shown()).toEqual(['a', 'b']);
});

test('a list without agents counts as loading until its own request is answered', async () => {
  const ports = fakeAgentPorts();
  const answer = holdNext(ports.client.listAgents);
  onTestFinished(forgetListAnswers);
  noteListAnswer('agents', 'answered');
  const { list } = openList(ports);
  list.focus();
  await settle();
  expect(list.getState().initialLoadPending).toBe(true);
  await answer([]);
  expect(list.getState().initialLoadPending).toBe(false);
});

test('neither an older answer nor a late local read replaces the newest list', async () => {
  const ports = fakeAgentPorts(b, a);
  const [read, older] = [holdNext(ports.local.getAgents), holdNext(ports.client.listAgents)];
  const { list, shown, stored } = openList(ports);
  list.focus();
  await settle();
  await list.load();
  await older([a]);
  await read([]);
  expect(shown()).toEqual(['b', 'a']);
  expect(stored.size).toBe(2);
});

test('several reports of changes during a request cause only one more request', async () => {
  const ports = fakeAgentPorts(a, b);
  const first = holdNext(ports.client.listAgents);
  const { list, shown } = openList(ports);
  list.focus();
  await settle();
  for (let told = 0; told < 3; told++) publishRoomSyncRequest('relay-reconnect');
  await settle();
  expect(ports.client.listAgents).toHaveBeenCalledTimes(1);
  await first([a]);
  await settle();
  expect(ports.client.listAgents).toHaveBeenCalledTimes(2);
  expect(shown()).toEqual(['a', 'b']);
});

test('a list with an invalid record removes no agent', async () => {
  const { list, client, shown } = openList();
  await settle();
  client.listAgents.mockResolvedValueOnce(Object.assign([b], { dropped: 1 }));
  await list.load();
  expect(shown()).toEqual(['b', 'a']);
});

test('a list that was requested before a pin was confirmed does not undo the pin', async () => {
  const { list, client, shown, stored, change } = openList();
  await settle();
  const confirm = holdNext(client.updateAgent);
  void list.togglePin(b);
  expect(shown()).toEqual(['b*', 'a']);
  await list.load();
  expect(shown()).toEqual(['b*', 'a']);
  const older = holdNext(client.listAgents);
  void list.load();
  await confirm(change('b', { pinnedAt: '2026-03-01T00:00:00Z' }));
  await older([a, b]);
  expect(shown()).toContain('b*');
  expect(stored.get('b')?.pinnedAt).toBeTruthy();
});

test('an agent that is unpinned before the pin was answered stays unpinned', async () => {
  const { list, client, shown, change } = openList();
  await settle();
  const confirm = holdNext(client.updateAgent);
  void list.togglePin(b);
  const [pinned = b] = list.getState().agents;
  await list.togglePin(pinned);
  await confirm(change('b', { pinnedAt: '2026-03-01T00:00:00Z' }));
  expect(shown()).toEqual(['a', 'b']);
  expect(client.updateAgent.mock.calls.map(([, changes]) => changes)).toEqual([
    { pinned: true },
    { pinned: false },
  ]);
});

test('if the service refuses a pin, it is undone with a message; if only the phone can’t store the pin, it stays', async () => {
  const { list, client, local, shown, tell } = openList();
  await settle();
  client.updateAgent.mockRejectedValueOnce(new Error('500'));
  await list.togglePin(b);
  expect(shown()).toEqual(['a', 'b']);
  local.upsertAgent.mockRejectedValueOnce(new Error('disk full'));
  await list.togglePin(b);
  expect(shown()).toEqual(['b*', 'a']);
  expect(tell.mock.calls).toEqual([['agents_pin_failed']]);
});

test('a row disappears when the service has deleted the agent, even if the phone can’t store this', async () => {
  const { list, client, local, service, shown, tell } = openList();
  await settle();
  client.deleteAgent.mockRejectedValueOnce(new Error('500'));
  await list.remove(a);
  const confirm = holdNext(client.deleteAgent);
  local.removeAgent.mockRejectedValueOnce(new Error('disk full'));
  void list.remove(a);
  await settle();
  expect(shown()).toEqual(['a', 'b']);
  service.delete('a');
  await confirm();
  expect(shown()).toEqual(['b']);
  expect(local.deleteSession.mock.calls).toEqual([['s1'], ['s2']]);
  expect(tell.mock.calls).toEqual([['agents_delete_failed']]);
});

test('deleting an agent that the service no longer knows is no failure', async () => {
  const { list, client, service, stored, shown, tell } = openList();
  await settle();
  service.delete('a');
  client.deleteAgent.mockRejectedValue(NOT_FOUND);
  await list.remove(a);
  expect([shown(), [...stored.keys()], tell.mock.calls]).toEqual([['b'], ['b'], []]);
});

test('an older list does not restore an agent that another screen has deleted', async () => {
  const { list, ports, client, shown, stored } = openList();
  const older = holdNext(client.listAgents);
  list.focus();
  await settle();
  client.listAgents.mockRejectedValue(new Error('offline'));
  await deleteAgentWorkspace(ports, a);
  await older([a, b]);
  expect([shown(), [...stored.keys()]]).toEqual([['b'], ['b']]);
});

test('the agents of a removed machine are unavailable before the service answers', async () => {
  const { list, client } = openList();
  await settle();
  holdNext(client.listAgents);
  publishAgentRefreshEvent({
    type: 'event',
    event: 'machine.removed',
    payload: { machineId: 'X' },
  });
  expect(list.getState().agents).toMatchObject([{ availability: 'unavailable', sessions: [] }, b]);
  await settle();
  expect(client.listAgents).toHaveBeenCalledOnce();
});

test('answers that arrive after another account has signed in are neither shown nor stored', async () => {
  const ports = fakeAgentPorts();
  const [read, answer] = [holdNext(ports.local.getAgents), holdNext(ports.client.listAgents)];
  const { list, shown, stored } = openList(ports);
  list.focus();
  ports.isSignedIn.mockReturnValue(false);
  await read([a]);
  await answer([a]);
  expect([shown(), stored.size, getAgentListSnapshot('me')]).toEqual([[], 0, null]);
});

test.each([
  [['active auto_follow', 'paused paused', 'detached paused'], '1/3'],
  [['paused paused', 'active paused'], '0/2'],
  [['active mention_only', 'active auto_follow', 'pending_approval auto_follow'], '2'],
  [[], '0'],
])('rooms %j count as %s', (rooms, count) => {
  const sessions = rooms.map((room) => {
    const [status, activationMode] = room.split(' ');
    return { room: { status, activationMode } } as AgentSessionLink;
  });
  const summary = getAgentRoomParticipationSummary([...sessions, {}]);
  expect(formatAgentRoomParticipationCompact(summary)).toBe(count);
});

const able = machineWith('X', { type: 'codex' });
const offline = { ...able, online: false };
test.each([
  [[], { state: 'no-machines' }],
  [[{ ...able, role: 'granted' as const }], { state: 'unavailable' }],
  [[offline], { state: 'unavailable', machineId: 'X' }],
  [[offline, { ...offline, id: 'Y' }], { state: 'unavailable' }],
  [
    [{ ...machineWith('X', { type: 'pi' }, { type: 'manager' }), agentList: ['codex'] }],
    { state: 'unavailable', machineId: 'X' },
  ],
  [[offline, aMachine('Y', { agents: [], agentList: ['codex'] })], { state: 'available' }],
])('whether an agent can be created, case %#', (machines, availability) => {
  expect(resolveAgentCreationAvailability(machines)).toEqual(availability);
});

test('somebody who has only machines of other people is offered to add one', () => {
  const shared = { ...able, role: 'granted' as const };
  expect(resolveAgentCreation([shared])).toEqual({ state: 'only-shared' });
  expect(resolveAgentCreation([shared, offline]).state).toBe('unavailable');
});

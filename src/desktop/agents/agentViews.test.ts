import { expect, test, vi } from 'vitest';
import { anAgent, holdNext, settle, started } from '@/agents/testing/agentFixtures';
import { createDesktopAgentDetail } from '@/desktop/agents/detail/desktopAgentDetail';
import { createDesktopAgentList } from '@/desktop/agents/list/desktopAgentList';
import type { Agent } from '@/model/agent/agent';
import { clearAgentListSnapshots, getAgentListSnapshot } from '@/model/stores/agentListSnapshot';

const hosted = (id: string, fields: Partial<Agent> = {}): Agent => ({
  ...anAgent(id),
  isEditable: true,
  ...fields,
});
const refusal = (code: string) => Object.assign(new Error(code), { code });

function hostPorts() {
  const listeners = new Set<() => void>();
  return {
    isSignedIn: vi.fn(() => true),
    reconcile: vi.fn(async () => {}),
    subscribeRevisions(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    revise: () => {
      for (const listener of listeners) listener();
    },
  };
}

async function openList() {
  clearAgentListSnapshots();
  const ports = {
    ...hostPorts(),
    accountId: 'me',
    listAgents: vi.fn(async () => [hosted('a')]),
    updateAgent: vi.fn(async () => {}),
    deleteAgent: vi.fn(async () => {}),
  };
  const list = started(createDesktopAgentList(ports));
  expect(list.getState().loading).toBe(true);
  await settle();
  return { ...ports, list, ids: () => list.getState().agents.map(({ id }) => id) };
}

test('three revisions during a read cause one more read, and only the second answer is shown', async () => {
  const { list, listAgents, revise, ids } = await openList();
  const answer = holdNext(listAgents);
  revise();
  await settle();
  listAgents.mockResolvedValueOnce([hosted('new')]);
  for (const _ of [1, 2, 3]) revise();
  await answer([hosted('old')]);
  expect(ids()).toEqual(['new']);
  expect(listAgents).toHaveBeenCalledTimes(3);
  expect(getAgentListSnapshot('me')).toEqual(list.getState().agents);
});

test('if reading fails, the known agents stay, and a retry first makes the host sync', async () => {
  const { list, listAgents, revise, reconcile, ids } = await openList();
  listAgents.mockRejectedValueOnce(new Error('no'));
  revise();
  await settle();
  expect([list.getState().failed, ids()]).toEqual([true, ['a']]);
  reconcile.mockRejectedValueOnce(new Error('no'));
  await list.retry();
  expect(listAgents).toHaveBeenCalledTimes(2);
  await list.retry();
  expect(list.getState().failed).toBe(false);
});

test('deleting an agent succeeds even if the agent is already deleted', async () => {
  const { list, listAgents, deleteAgent, ids } = await openList();
  deleteAgent.mockRejectedValueOnce(refusal('NOT_FOUND'));
  listAgents.mockResolvedValueOnce([]);
  await list.remove(hosted('a'));
  await settle();
  expect([ids(), list.getState().error]).toEqual([[], null]);
});

test('an agent is pinned only once at a time, and a failure is shown only to the account that made the request', async () => {
  const { list, updateAgent, isSignedIn } = await openList();
  const [agent] = list.getState().agents;
  if (!agent) throw new Error('No agent');
  updateAgent.mockRejectedValueOnce(new Error('no'));
  await Promise.all([list.togglePin(agent), list.togglePin(agent)]);
  expect(updateAgent.mock.calls).toEqual([['a', { pinned: true }]]);
  expect(list.getState()).toMatchObject({ error: 'agents_pin_failed', agents: [agent] });

  updateAgent.mockImplementationOnce(async () => {
    isSignedIn.mockReturnValue(false);
    throw new Error('no');
  });
  await list.togglePin(agent);
  expect(list.getState().error).toBeNull();
});

function openDetail(agent: Agent | null = hosted('a')) {
  const ports = {
    ...hostPorts(),
    getAgent: vi.fn<() => Promise<Agent | null>>(async () => agent),
    recoverAgent: vi.fn(async () => ({ id: 'a' })),
    onUnavailable: vi.fn(),
    onRepairFailed: vi.fn(),
  };
  return { ...ports, detail: started(createDesktopAgentDetail('a', ports)) };
}

test.each([
  ['another agent', async () => hosted('b'), 'a', 0],
  ['none', async () => null, undefined, 0],
  ['a failure', () => Promise.reject(refusal('INVALID_OUTPUT')), 'a', 0],
  ['a refusal', () => Promise.reject(refusal('FORBIDDEN')), undefined, 1],
])('if the host returns %s, only a refusal closes the page', async (_, read, shown, closings) => {
  const { detail, getAgent, revise, onUnavailable } = openDetail();
  await settle();
  getAgent.mockImplementationOnce(read);
  revise();
  await settle();
  expect(detail.getState().failed).toBe(true);
  expect(detail.getState().agent?.id).toBe(shown);
  expect(onUnavailable).toHaveBeenCalledTimes(closings);
});

test('two quick clicks repair an agent once, and only if a retry can help', async () => {
  const { detail, recoverAgent, onRepairFailed } = openDetail(
    hosted('a', { repairAction: 'retry' }),
  );
  await settle();
  recoverAgent.mockResolvedValueOnce({ id: 'b' });
  await Promise.all([detail.repair(), detail.repair()]);
  expect([recoverAgent.mock.calls.length, onRepairFailed.mock.calls.length]).toEqual([1, 1]);
  expect(detail.getState().repairing).toBe(false);

  const configured = openDetail(hosted('a', { repairAction: 'configure' }));
  await settle();
  await configured.detail.repair();
  expect(configured.recoverAgent).not.toHaveBeenCalled();
});

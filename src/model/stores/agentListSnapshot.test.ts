import { expect, test, vi } from 'vitest';
import type { Agent } from '@/model/agent/agent';
import {
  applyAgentListResult,
  clearAgentListSnapshots,
  getAgentListSnapshot,
  setAgentListSnapshot,
  subscribeAgentListSnapshots,
  switchAgentListAccount,
} from '@/model/stores/agentListSnapshot';

const agents = [{ id: 'scout' }] as Agent[];

test('an account gets only its own list, until all lists are cleared', () => {
  const listener = vi.fn();
  subscribeAgentListSnapshots(listener);
  setAgentListSnapshot(null, agents);
  setAgentListSnapshot('ada', agents);
  expect(['ada', 'ben', null].map(getAgentListSnapshot)).toEqual([agents, null, null]);
  clearAgentListSnapshots();
  expect(getAgentListSnapshot('ada')).toBeNull();
  expect(listener).toHaveBeenCalledTimes(2);
});

test('a late list of the previous account is not shown to the next account', () => {
  const ada = { accountId: 'ada', agents };
  expect(switchAgentListAccount(ada, 'ada')).toBe(ada);
  const ben = switchAgentListAccount(ada, 'ben');
  expect(applyAgentListResult(ben, 'ada', agents)).toEqual({ accountId: 'ben', agents: [] });
  expect(applyAgentListResult(ben, 'ben', agents).agents).toBe(agents);
});

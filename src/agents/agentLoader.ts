import type { Agent } from '@/model/agent/agent';
import { isAgentAccountNotFound } from '@/sync/account/clients/agentAccountClient';
import type { AgentPorts } from './agentPorts';
import { localThenService, logLocalFailure } from './localThenService';

interface Screen {
  /** False after the screen has closed or the account has signed out. */
  isCurrent(): boolean;
  show(agent: Agent): void;
  /** `isGone`: the agent was deleted at the service, and now also on this device. */
  fail(isGone: boolean): void;
}

export function agentLoader(ports: AgentPorts, agentId: string, screen: Screen) {
  const { accountId, client, local } = ports;
  return localThenService<Agent>({
    isCurrent: screen.isCurrent,
    show: screen.show,
    readLocal: () => local.getAgent(accountId, agentId),
    ask: () => client.getAgent(agentId),
    keep: (agent) => local.upsertAgent(accountId, agent),
    async fail(error) {
      const isGone = isAgentAccountNotFound(error);
      if (isGone) await local.removeAgent(accountId, agentId).catch(logLocalFailure);
      if (screen.isCurrent()) screen.fail(isGone);
    },
  });
}

import type { Agent, AgentWorkspaceDraft } from '@/model/agent';
import { isRecord } from '@/model/isRecord';
import { readAgent } from '@/model/read/readAgent';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopAgentPortError extends DesktopHostError {
  override name = 'DesktopAgentPortError';
}

const host = createDesktopPort({
  prefix: 'desktop-agent',
  Failure: DesktopAgentPortError,
  unavailable: {
    account: 'Desktop Agent mutation bridge is unavailable.',
    sync: 'Desktop account bridge is unavailable; renderer account sync cannot run on Web.',
  },
});

const invalid = () =>
  new DesktopAgentPortError('INVALID_OUTPUT', 'Desktop Agent response is invalid.');

/** An agent that lacks one of these is a broken answer, not an agent without sessions. */
const isWhole = (agent: unknown): boolean =>
  isRecord(agent) &&
  ['displayName', 'description', 'machineId'].every((name) => typeof agent[name] === 'string') &&
  Array.isArray(agent.sessions);

function readWhole(value: unknown): Agent {
  const agent = isWhole(value) ? readAgent(value) : undefined;
  if (!agent) throw invalid();
  return agent;
}

const memberOf = (value: unknown, name: 'agent' | 'agents'): unknown =>
  isRecord(value) ? value[name] : undefined;

/** The account's named agents, from the host. A change shows when the host reports it. */
export const desktopAgentPort = {
  async listAgents(): Promise<Agent[]> {
    const agents = memberOf(await host.sync('agent.projection.list'), 'agents');
    if (!Array.isArray(agents)) throw invalid();
    return agents.map(readWhole);
  },

  /** Null when the host has no such agent. */
  async getAgent(agentId: string): Promise<Agent | null> {
    const agent = memberOf(await host.sync('agent.projection.get', [agentId]), 'agent');
    return agent === null ? null : readWhole(agent);
  },

  async updateAgent(
    agentId: string,
    changes: { pinned: boolean } | AgentWorkspaceDraft,
  ): Promise<Agent> {
    return readWhole(memberOf(await host.account('agent.update', { agentId, changes }), 'agent'));
  },

  async deleteAgent(agentId: string): Promise<void> {
    await host.account('agent.delete', { agentId });
  },

  async recoverAgent(agentId: string): Promise<Agent> {
    return readWhole(memberOf(await host.account('agent.recover', { agentId }), 'agent'));
  },
};

import type { AgentPorts } from '@/agents/agentPorts';
import { agentWorkspaceDraftSignature as signatureOf } from '@/agents/form/agentDraft';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { makeChange } from '@/service/makeChange';

interface Ports extends Pick<AgentPorts, 'accountId'> {
  client: Pick<AgentPorts['client'], 'createAgent' | 'updateAgent' | 'listAgents'>;
  local: Pick<AgentPorts['local'], 'getAgents'>;
}

/**
 * Creates one agent, however often it is called. The service cannot tell a repeated request from a
 * new one, and a request that failed may have been carried out. So after a failure, and before another
 * request, the list is searched for a new agent that is exactly what was asked for. Without the list
 * nothing is sent.
 */
export function createAgentOnce({ accountId, client, local }: Ports, isCurrent: () => boolean) {
  const sent = new Set<string>();
  /** One of these may be just like the draft, and is still another agent. */
  let earlier: Agent[] = [];

  async function findMade(): Promise<Agent | undefined> {
    if (sent.size === 0) {
      earlier = await local.getAgents(accountId).catch(() => []);
      return undefined;
    }
    return (await client.listAgents()).find(
      (agent) => sent.has(signatureOf(agent)) && !earlier.some(({ id }) => id === agent.id),
    );
  }

  return async function create(draft: AgentWorkspaceDraft): Promise<Agent> {
    const made = await findMade();
    if (!isCurrent()) throw new Error('agent_editor_context_changed');
    sent.add(signatureOf(draft));
    if (!made) {
      const created = await makeChange(
        () => client.createAgent(draft),
        async () => !!(await findMade()),
      );
      return created ?? create(draft);
    }
    // The person may have gone back to edit in between.
    return signatureOf(made) === signatureOf(draft) ? made : client.updateAgent(made.id, draft);
  };
}

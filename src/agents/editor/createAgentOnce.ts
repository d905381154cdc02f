import type { AgentPorts } from '@/agents/agentPorts';
import { agentWorkspaceDraftSignature as signatureOf } from '@/agents/form/agentDraft';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';

type Client = Pick<AgentPorts['client'], 'createAgent' | 'updateAgent' | 'listAgents'>;

/**
 * Returns a function that creates one agent, even if it is called several times. The service cannot
 * recognise a repeated request, and a failed request may have created the agent after all. So
 * before every repetition, the list is searched for a new agent with exactly the sent
 * configuration. If the list can't be loaded, no request is sent.
 */
export function createAgentOnce(client: Client, isCurrent: () => boolean) {
  const sent = new Set<string>();
  /** The agents that existed before the first request. One of them may have the same configuration. */
  let existing: readonly Agent[] | undefined;

  return async function create(draft: AgentWorkspaceDraft): Promise<Agent> {
    const listed = await client.listAgents();
    if (!isCurrent()) throw new Error('agent_editor_context_changed');
    existing ??= listed;
    const earlierIds = existing.map(({ id }) => id);
    const made = listed.find(
      (agent) => sent.has(signatureOf(agent)) && !earlierIds.includes(agent.id),
    );
    sent.add(signatureOf(draft));
    if (!made) return client.createAgent(draft, existing);
    // The person may have changed the draft between the requests.
    return signatureOf(made) === signatureOf(draft) ? made : client.updateAgent(made.id, draft);
  };
}

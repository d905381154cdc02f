import type { AgentPorts } from '@/agents/agentPorts';
import { agentWorkspaceDraftSignature as signatureOf } from '@/agents/form/agentDraft';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { isWithoutAnswer } from '@/model/failure/noAnswer';

type Client = Pick<AgentPorts['client'], 'createAgent' | 'updateAgent' | 'listAgents'>;

/**
 * Returns a function that creates one agent, even if it is called several times. The service cannot
 * recognise a repeated request, and a failed request may have created the agent after all. So
 * before every repetition, the list is searched for a new agent with exactly the sent
 * configuration. If the list can't be loaded then, no request is sent.
 */
export function createAgentOnce(client: Client, isCurrent: () => boolean) {
  const sent = new Set<string>();
  /**
   * The agents that existed before the first request. One of them may have the same configuration. Undefined if the
   * service could not list them; it may create an agent all the same.
   */
  let existing: readonly Agent[] | undefined;

  async function listAgents(): Promise<readonly Agent[] | undefined> {
    if (sent.size > 0) return client.listAgents();
    existing = await client.listAgents().catch((error) => {
      if (isWithoutAnswer(error)) throw error;
      return undefined;
    });
    return existing;
  }

  return async function create(draft: AgentWorkspaceDraft): Promise<Agent> {
    const listed = await listAgents();
    if (!isCurrent()) throw new Error('agent_editor_context_changed');
    const made = listed?.find(
      (agent) => sent.has(signatureOf(agent)) && !existing?.some(({ id }) => id === agent.id),
    );
    sent.add(signatureOf(draft));
    if (!made) return client.createAgent(draft, existing);
    // The person may have changed the draft between the requests.
    return signatureOf(made) === signatureOf(draft) ? made : client.updateAgent(made.id, draft);
  };
}

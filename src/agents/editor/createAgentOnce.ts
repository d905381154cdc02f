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

  /**
   * The person may have changed the draft since the last request. `isCorrection` tells whether an agent that this
   * request has created gets the changes. If not, that agent stays as it is, and the draft becomes another agent.
   */
  return async function create(draft: AgentWorkspaceDraft, isCorrection = true): Promise<Agent> {
    const listed = await listAgents();
    if (!isCurrent()) throw new Error('agent_editor_context_changed');
    const signature = signatureOf(draft);
    const made = listed?.filter(
      (agent) => sent.has(signatureOf(agent)) && !existing?.some(({ id }) => id === agent.id),
    );
    sent.add(signature);
    const same = made?.find((agent) => signatureOf(agent) === signature);
    if (same) return same;
    const corrected = isCorrection && made?.[0];
    return corrected
      ? client.updateAgent(corrected.id, draft)
      : client.createAgent(draft, existing);
  };
}

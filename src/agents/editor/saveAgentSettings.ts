import { toAgentWorkspaceDraft as settingsOf } from '@/agents/form/agentDraft';
import type { Agent, AgentWorkspaceDraft } from '@/model/agent/agent';
import { deepEqual } from '@/model/value/deepEqual';
import type { agentAccountClient } from '@/sync/account/clients/agentAccountClient';

/**
 * Replaces all settings of an agent at the service. `edited` is the version from which the draft was made. If another
 * device has changed the settings since, for example during the test of the draft, nothing is sent and the call fails:
 * the draft would undo the change, and could give the agent back a right that it has lost.
 */
export async function saveAgentSettings(
  client: Pick<typeof agentAccountClient, 'getAgent' | 'updateAgent'>,
  edited: Agent,
  draft: AgentWorkspaceDraft,
): Promise<Agent> {
  const newest = await client.getAgent(edited.id);
  if (!newest.isEditable || !deepEqual(settingsOf(newest), settingsOf(edited))) {
    throw new Error('agent_changed_elsewhere');
  }
  return client.updateAgent(edited.id, draft);
}

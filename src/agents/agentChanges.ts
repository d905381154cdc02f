import type { Agent } from '@/model/agent/agent';
import { publishAgentReplicaRevision, subscribeAgentRefresh } from '@/model/agent/agentEvents';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { createEventBus } from '@/model/screen/eventBus';
import { endAll } from '@/model/screen/whenever';
import { getAgentListSnapshot, setAgentListSnapshot } from '@/model/stores/agentListSnapshot';
import { isRecord } from '@/model/value/isRecord';
import type { AgentPorts } from './agentPorts';
import { logLocalFailure } from './localThenService';

/** Calls back whenever agents may have changed; with the machine's id when one has been removed. */
export function watchAgentChanges(changed: (removedMachineId?: string) => void): () => void {
  return endAll(
    subscribeAgentRefresh(({ event, payload }) => {
      const machineId = event === 'machine.removed' && isRecord(payload) && payload.machineId;
      changed(typeof machineId === 'string' ? machineId : undefined);
    }),
    // Events that were sent while the app was away are never repeated.
    subscribeRoomEvents((told) => {
      if (told.event === 'room.sync.request' && told.reason !== 'tab-focused') changed();
    }),
  );
}

/** Every open screen asks anew at once, so that no older answer can undo the change. */
function announce(accountId: string, change: (agents: Agent[]) => Agent[]): void {
  const listed = getAgentListSnapshot(accountId);
  if (listed) setAgentListSnapshot(accountId, change(listed));
  publishAgentReplicaRevision();
}

const deletions = createEventBus<string>('agentDeletions');

/** Tells the ids of agents that the service has deleted: a list that is on its way may have them. */
export const subscribeAgentDeletions = deletions.subscribe;

/** No list shows an agent any more that the service has deleted. */
export function forgetAgent(accountId: string, agentId: string): void {
  deletions.publish(agentId);
  announce(accountId, (agents) => agents.filter(({ id }) => id !== agentId));
}

/** Takes in an agent that the service has made or changed. Never fails. */
export async function keepAgent({ accountId, local }: AgentPorts, agent: Agent): Promise<void> {
  announce(accountId, (agents) => agents.map((held) => (held.id === agent.id ? agent : held)));
  await local.upsertAgent(accountId, agent).catch(logLocalFailure);
}

/** Fails only when the service has not deleted the agent, and then nothing has changed. */
export async function deleteAgentWorkspace(ports: AgentPorts, agent: Agent): Promise<void> {
  const { accountId, client, local } = ports;
  await client.deleteAgent(agent.id).catch(unlessGone);
  if (!ports.isSignedIn()) return;
  forgetAgent(accountId, agent.id);
  await Promise.all([
    local.removeAgent(accountId, agent.id),
    ...agent.sessions.map(({ id }) => local.deleteSession(id)),
  ]).catch(logLocalFailure);
}

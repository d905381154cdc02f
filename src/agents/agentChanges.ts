import type { Agent } from '@/model/agent/agent';
import { publishAgentReplicaRevision, subscribeAgentRefresh } from '@/model/agent/agentEvents';
import { unlessGone } from '@/model/failure/apiErrorStatus';
import { subscribeRoomEvents } from '@/model/room/roomEvents';
import { createEventBus } from '@/model/screen/eventBus';
import { endAll } from '@/model/screen/whenever';
import { getAgentListSnapshot, setAgentListSnapshot } from '@/model/stores/agentListSnapshot';
import { isRecord } from '@/model/value/isRecord';
import { agentDraftOf } from '@/storage/documents/agentDrafts';
import type { AgentPorts } from './agentPorts';
import { logLocalFailure } from './localThenService';

/** Calls `changed` when agents may have changed. If a machine was removed, its id is passed. */
export function watchAgentChanges(changed: (removedMachineId?: string) => void): () => void {
  return endAll(
    subscribeAgentRefresh(({ event, payload }) => {
      const machineId = event === 'machine.removed' && isRecord(payload) && payload.machineId;
      changed(typeof machineId === 'string' ? machineId : undefined);
    }),
    // Events that were sent while the relay was disconnected are not repeated. After a reconnection, the
    // agents may therefore have changed. Only a request with the reason "tab-focused" has nothing to do with
    // the connection.
    subscribeRoomEvents((event) => {
      if (event.event === 'room.sync.request' && event.reason !== 'tab-focused') changed();
    }),
  );
}

/** Changes the shown list, and lets all open screens load again, so that no older answer undoes the change. */
function announce(accountId: string, change: (agents: Agent[]) => Agent[]): void {
  const listed = getAgentListSnapshot(accountId);
  if (listed) setAgentListSnapshot(accountId, change(listed));
  publishAgentReplicaRevision();
}

const deletions = createEventBus<string>('agentDeletions');

/**
 * Reports the ids of deleted agents, because a list that was requested before the deletion may still contain
 * them.
 */
export const subscribeAgentDeletions = deletions.subscribe;

/**
 * Removes an agent from all lists, and deletes the unsaved edits of its form. Call this when the service has deleted the
 * agent.
 */
export function forgetAgent(accountId: string, agentId: string): void {
  agentDraftOf(accountId, agentId).remove();
  deletions.publish(agentId);
  announce(accountId, (agents) => agents.filter(({ id }) => id !== agentId));
}

/** Shows and stores an agent that the service has created or changed. Never rejects. */
export async function keepAgent({ accountId, local }: AgentPorts, agent: Agent): Promise<void> {
  announce(accountId, (agents) => agents.map((held) => (held.id === agent.id ? agent : held)));
  await local.upsertAgent(accountId, agent).catch(logLocalFailure);
}

/** Deletes an agent. If the service has not deleted the agent, rejects and keeps the agent on this device. */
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

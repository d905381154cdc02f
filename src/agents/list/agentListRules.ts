import { runtimeChoices } from '@/agents/agentRuntimes';
import { isMachineOwner } from '@/machines/presence/machineOwnership';
import type { Agent, AgentSessionLink } from '@/model/agent/agent';
import type { Machine } from '@/model/machine/machine';

export type AgentListUiState =
  'initial-loading' | 'offline' | 'recoverable-error' | 'ready' | 'empty';

export function resolveAgentListUiState(list: {
  initialLoadPending: boolean;
  count: number;
  offline?: boolean;
  refreshFailed: boolean;
}): AgentListUiState {
  if (list.initialLoadPending && list.count === 0) return 'initial-loading';
  if (list.offline) return 'offline';
  if (list.refreshFailed) return 'recoverable-error';
  return list.count > 0 ? 'ready' : 'empty';
}

export interface AgentRoomParticipationSummary {
  /** The number of rooms in which the agent answers. */
  active: number;
  total: number;
}

export function getAgentRoomParticipationSummary(
  sessions: readonly Pick<AgentSessionLink, 'room'>[],
): AgentRoomParticipationSummary {
  const modes = sessions.flatMap(({ room }) =>
    room && ['active', 'paused', 'detached'].includes(room.status) ? [room.activationMode] : [],
  );
  const working = modes.filter((mode) => mode === 'auto_follow' || mode === 'mention_only');
  return { active: working.length, total: modes.length };
}

export const formatAgentRoomParticipationCompact = ({
  active,
  total,
}: AgentRoomParticipationSummary): string => (active === total ? `${total}` : `${active}/${total}`);

export interface AgentCreationAvailability {
  state: 'no-machines' | 'available' | 'unavailable';
  /**
   * Set if no agent can be created and the user owns exactly one machine. The screen then opens this
   * machine's page.
   */
  machineId?: string;
}

export function resolveAgentCreationAvailability(
  machines: readonly Machine[],
): AgentCreationAvailability {
  if (machines.length === 0) return { state: 'no-machines' };
  const owned = machines.filter(isMachineOwner);
  if (owned.some((machine) => machine.online && runtimeChoices(machine).length > 0)) {
    return { state: 'available' };
  }
  return { state: 'unavailable', ...(owned.length === 1 && { machineId: owned[0]?.id }) };
}

export interface AgentCreation extends Pick<AgentCreationAvailability, 'machineId'> {
  /** With "only-shared", all machines belong to other people. */
  state: AgentCreationAvailability['state'] | 'only-shared';
}

/** Decides what the button for a new agent does. */
export function resolveAgentCreation(machines: readonly Machine[]): AgentCreation {
  const availability = resolveAgentCreationAvailability(machines);
  const isOnlyShared = availability.state === 'unavailable' && !machines.some(isMachineOwner);
  return isOnlyShared ? { state: 'only-shared' } : availability;
}

/**
 * Pinned agents first. Within both groups, the last changed agent comes first. Agents with an unreadable
 * time keep their order.
 */
export const sortAgents = (agents: readonly Agent[]): Agent[] =>
  [...agents].sort(
    (a, b) =>
      Number(!a.pinnedAt) - Number(!b.pinnedAt) ||
      Date.parse(b.updatedAt) - Date.parse(a.updatedAt) ||
      0,
  );

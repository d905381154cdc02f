import { randomUUID } from 'node:crypto';
import type { RoomActivationMode } from '@/model/room/room';
import type { AgentSeed, SentAgent } from './state/agents';
import type { ServiceState } from './state/state';

/** The controls with which tests change named agents. */
export const agentControls = ({ agents, roomBindings }: ServiceState) => ({
  addAgent: (accountId: string, seed: AgentSeed, id?: string): SentAgent =>
    agents.seed(accountId, seed, id),
  agents: (accountId: string): SentAgent[] => agents.list(accountId),
  /** Changes an agent, as another device or the service itself would. */
  changeAgent: (accountId: string, id: string, changes: Partial<SentAgent>): SentAgent =>
    agents.change(accountId, id, changes),
  deleteAgent: (accountId: string, id: string): void => agents.remove(accountId, id),
  /** Adds the agent to a room, and returns the id of the agent's session there. */
  addAgentToRoom(accountId: string, id: string, roomId: string, mode: RoomActivationMode): string {
    const kivoSessionId = agents.assign(accountId, id, randomUUID()).id;
    const binding = { roomId, kivoSessionId, activationMode: mode };
    roomBindings.bind(accountId, agents.get(accountId, id), binding);
    return kivoSessionId;
  },
});

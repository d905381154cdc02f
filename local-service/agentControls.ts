import type { Agent } from '@/model/agent/agent';
import type { RoomActivationMode } from '@/model/room/room';
import type { AgentSeed } from './state/agents';
import type { ServiceState } from './state/state';

/** What a test can do to the named agents. */
export const agentControls = ({ agents, roomBindings }: ServiceState) => ({
  addAgent: (accountId: string, seed: AgentSeed, id?: string): Agent =>
    agents.seed(accountId, seed, id),
  agents: (accountId: string): Agent[] => agents.list(accountId),
  /** As another device would, or the service when it sets `availability` and `repairAction`. */
  changeAgent: (accountId: string, id: string, changes: Partial<Agent>): Agent =>
    agents.change(accountId, id, changes),
  deleteAgent: (accountId: string, id: string): void => agents.remove(accountId, id),
  /** Gives the id of the session through which the agent takes part. */
  addAgentToRoom(accountId: string, id: string, roomId: string, mode: RoomActivationMode): string {
    const kivoSessionId = agents.assign(accountId, id, `${id} ${roomId}`).id;
    const binding = { roomId, kivoSessionId, activationMode: mode };
    roomBindings.bind(accountId, agents.get(accountId, id), binding);
    return kivoSessionId;
  },
});

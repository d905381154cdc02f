import type { RelayPhase } from '@/machines/presence/machinePresentation';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { Agent } from '@/model/agent/agent';
import { isAgentRuntimeOffline } from '@/model/room/roomAgents';
import { useMachinesStore } from '@/model/stores/machinesStore';

/** The reason why an agent can't work. Null if it can, or while the relay is disconnected. */
export function useAgentTrouble(
  { machineId, availability }: Pick<Agent, 'machineId' | 'availability'>,
  relayPhase: RelayPhase,
): 'machine-reconnecting' | 'machine-offline' | 'recovering' | 'unavailable' | null {
  const online = useMachinesStore(
    ({ machines }) => machines.find(({ id }) => id === machineId)?.online,
  );
  const machine = useMachinePresentationState(online, relayPhase, machineId);
  if (relayPhase !== 'connected') return null;
  if (machine === 'reconnecting' || machine === 'offline') return `machine-${machine}`;
  if (!isAgentRuntimeOffline(availability)) return null;
  return availability === 'recovering' ? 'recovering' : 'unavailable';
}

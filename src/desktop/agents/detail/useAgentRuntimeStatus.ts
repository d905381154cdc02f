import { useTranslation } from 'react-i18next';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { Agent } from '@/model/agent/agent';
import { isAgentRuntimeOffline } from '@/model/room/roomAgents';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

/** Why an agent does not work; null while it does, or nothing is known of its machine. */
export function useAgentRuntimeStatus({
  machineId,
  machineName,
  availability,
}: Pick<Agent, 'machineId' | 'machineName' | 'availability'>): string | null {
  const { t } = useTranslation();
  const online = useMachinesStore(
    ({ machines }) => machines.find(({ id }) => id === machineId)?.online,
  );
  const phase = useRelayConnectivitySnapshot()?.phase;
  const machine = useMachinePresentationState(online, phase, machineId);
  if (phase !== 'connected') return null;
  if (machine === 'reconnecting') return t('machine_reconnecting');
  if (machine === 'offline') {
    return t('machine_not_online_named', { machine: machineName || t('agents_machine') });
  }
  if (availability === 'recovering') return t('agents_runtime_recovering');
  if (!isAgentRuntimeOffline(availability)) return null;
  return t(machineId ? 'agents_runtime_needs_attention' : 'agents_runtime_machine_unselected');
}

import { useTranslation } from 'react-i18next';
import { useAgentTrouble } from '@/agents/useAgentTrouble';
import type { Agent } from '@/model/agent/agent';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';

/** Returns a text that explains why an agent does not work, or null if it works. */
export function useAgentRuntimeStatus(
  agent: Pick<Agent, 'machineId' | 'machineName' | 'availability'>,
): string | null {
  const { t } = useTranslation();
  const trouble = useAgentTrouble(agent, useRelayConnectivitySnapshot()?.phase);
  switch (trouble) {
    case null:
      return null;
    case 'machine-reconnecting':
      return t('machine_reconnecting');
    case 'machine-offline':
      return t('machine_not_online_named', { machine: agent.machineName || t('agents_machine') });
    case 'recovering':
      return t('agents_runtime_recovering');
    case 'unavailable':
      return t(
        agent.machineId ? 'agents_runtime_needs_attention' : 'agents_runtime_machine_unselected',
      );
  }
}

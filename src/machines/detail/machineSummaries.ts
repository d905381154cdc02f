import type { TFunction } from 'i18next';
import {
  type AgentStatusKind,
  getAgentStatusKind,
  groupInstalledAgents,
} from '@/machines/agents/installedAgents';
import type { Machine } from '@/model/machine/machine';

const NEEDS_ATTENTION: AgentStatusKind[] = ['auth_required', 'version_mismatch', 'auth_error'];

export function describeInstalledAgents(machine: Machine, t: TFunction): string {
  const { all } = groupInstalledAgents(machine);
  const count = all.length;
  if (count === 0) return t('machine_agent_none_installed');
  if (!machine.online) return t('machine_agents_summary_offline', { count });
  const attentionCount = all.filter(({ info }) =>
    NEEDS_ATTENTION.includes(getAgentStatusKind(true, info)),
  ).length;
  return attentionCount > 0
    ? t('machine_agents_summary_attention', { count, attentionCount })
    : t('machine_agents_summary', { count });
}

export function describeSharing(machine: Machine, t: TFunction): string {
  const { sharedCount: count = 0, sharedWith = [], pendingShareCount = 0 } = machine;
  const people =
    count > 0
      ? t('machine_share_summary_people', { names: sharedWith.slice(0, 2).join('、'), count })
      : t('machine_share_summary_private');
  return pendingShareCount > 0
    ? `${people} · ${t('machine_share_summary_pending', { count: pendingShareCount })}`
    : people;
}

import type { TFunction } from 'i18next';
import { getAgentStatusKind, groupInstalledAgents } from '@/machines/agents/installedAgents';
import { isMachineCliVersionBlocked } from '@/machines/cliVersion';
import { toolStates } from '@/machines/tools/toolTexts';
import type { Machine } from '@/model/machine/machine';

/**
 * The computer's operating system, if it is known. A list, so that callers can show it beside other facts.
 */
export const describeComputer = ({ os }: Machine): string[] => [os].filter((fact) => !!fact);

/** The version of the machine's daemon, and a note if the app no longer supports this version. */
export function describeVersion({ cliVersion: version }: Machine, t: TFunction): string {
  const known = version ? t('machine_version_badge', { version }) : t('machine_version_unknown');
  return isMachineCliVersionBlocked(version)
    ? `${known} · ${t('machine_cli_upgrade_required_short')}`
    : known;
}

/** For people with whom the machine is shared. */
export const describeOwner = ({ ownerName: name }: Machine, t: TFunction): string =>
  name ? t('machine_shared_from', { name }) : t('machine_detail_granted_access_hint');

export function describeInstalledAgents(machine: Machine, t: TFunction): string {
  const { all } = groupInstalledAgents(machine);
  const count = all.length;
  if (count === 0) return t('machine_agent_none_installed');
  if (!machine.online) return t('machine_agents_summary_offline', { count });
  const attentionCount = all.filter(
    ({ info }) => toolStates[getAgentStatusKind(true, info)].tone === 'warning',
  ).length;
  return attentionCount > 0
    ? t('machine_agents_summary_attention', { count, attentionCount })
    : t('machine_agents_summary', { count });
}

export function describeSharing(machine: Machine, t: TFunction): string {
  const { pendingShareCount = 0 } = machine;
  const people = describePeople(machine, t);
  return pendingShareCount > 0
    ? `${people} · ${t('machine_share_summary_pending', { count: pendingShareCount })}`
    : people;
}

function describePeople({ sharedCount: count = 0, sharedWith = [] }: Machine, t: TFunction) {
  if (count === 0) return t('machine_share_summary_private');
  // People who have set no name are only counted.
  const names = sharedWith.filter((name) => name.trim()).slice(0, 2);
  return names.length > 0
    ? t('machine_share_summary_people', { names: names.join('、'), count })
    : t('machine_share_summary', { count });
}

import type { TFunction } from 'i18next';
import type { AgentStatusKind } from '@/machines/agents/installedAgents';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import type { ToolNotice } from '@/machines/tools/machineTools';
import type { ToolRow } from '@/machines/tools/toolRows';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';

/** Label and colour of a tool's state. A state with a warning is one that the owner has to mend. */
export const toolStates = {
  available: { label: 'machine_agent_available', tone: 'success' },
  installed: { label: 'machine_agent_installed', tone: 'tertiary' },
  auth_error: { label: 'ai_setup_state_configuration', tone: 'warning' },
  auth_required: { label: 'machine_agent_auth_required', tone: 'warning' },
  version_mismatch: { label: 'machine_agent_version_mismatch_badge', tone: 'warning' },
} as const satisfies Record<AgentStatusKind, object>;

/**
 * For an agent without ACP, the machine has checked only the sign-in. So the text says that the person is
 * signed in, and not that the agent is available.
 */
export const toolStatusKey = ({ status, isAcp }: Pick<ToolRow, 'status' | 'isAcp'>) =>
  status === 'available' && !isAcp ? 'ai_setup_state_authenticated' : toolStates[status].label;

/** Shown in place of the owner's controls, to a person with whom the machine is shared. */
export const sharedMachineHintKey = (machine: Pick<Machine, 'role' | 'permission'>) =>
  isViewOnly(machine) ? 'view_only_hint' : 'machine_detail_granted_access_hint';

const CAPABILITY_LABELS = [
  ['listSessions', 'acp_capability_history'],
  ['loadSession', 'acp_capability_import'],
  ['resumeSession', 'acp_capability_resume'],
  ['modelConfig', 'acp_capability_model_config'],
  ['permission', 'acp_capability_permission'],
  ['fileRead', 'acp_capability_file_read'],
  ['fileWrite', 'acp_capability_file_write'],
  ['terminal', 'acp_capability_terminal'],
] as const;

export function describeCapabilities({ acpCapabilities }: MachineAgentInfo, t: TFunction): string {
  const labels = CAPABILITY_LABELS.flatMap(([flag, key]) =>
    acpCapabilities?.[flag] ? [t(key)] : [],
  );
  return labels.join(t('acp_capabilities_separator')) || t('acp_capabilities_basic');
}

export function describeNotice(notice: ToolNotice, t: TFunction): { title: string; text: string } {
  if ('text' in notice) return { title: t(notice.key), text: notice.text };
  const text = 'id' in notice ? t(notice.key, { id: notice.id }) : t(notice.key);
  return { title: t('machine_agent_auth_required'), text };
}

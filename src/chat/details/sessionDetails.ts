import type { TFunction } from 'i18next';
import { fileAccessText, summarizeGrantedCapabilities } from '@/agents/permissionLabels';
import type { ProfileAvatar } from '@/model/account/authUser';
import { managedAgentExecutionMode, type PermissionPolicy } from '@/model/agent/permissionPolicy';

/** The agent, model and machine of a conversation. */
export interface SessionDetails {
  /** The name of the agent's type. */
  agentLabel: string;
  currentModelLabel: string;
  machineName: string;
  workDir: string;
  sessionMode?: string | null;
  /** The named agent that answers here, if any. The fields below are known only for a named agent. */
  agentIdentityId?: string | null;
  agentName?: string | null;
  agentDescription?: string | null;
  agentAvatar?: ProfileAvatar | null;
  agentOwnerAvatar?: ProfileAvatar | null;
  agentOwnerName?: string | null;
  permissionPolicy?: PermissionPolicy | null;
  runtimeLoading?: boolean;
  runtimeLoadFailed?: boolean;
}

/**
 * Scheduled tasks also run after the agent was removed from its room, and while the agent pauses there. So whoever
 * manages the conversation always finds them.
 */
export const canShowSessionSchedules = (
  canManage: boolean,
  agentIdentityId: string | null | undefined,
): boolean => canManage && !!agentIdentityId;

export interface RuntimeRow {
  label: string;
  value: string;
  /** Whether a long value is shortened in the middle, as a path is. */
  middle?: boolean;
}

export function runtimeRows(details: SessionDetails, t: TFunction): RuntimeRow[] {
  const mode = details.sessionMode === 'manager' ? 'manager' : 'standard';
  return [
    { label: t('agents_machine'), value: details.machineName },
    { label: t('agents_work_directory'), value: details.workDir, middle: true },
    { label: t('agents_runtime'), value: details.agentLabel },
    { label: t('agents_model'), value: details.currentModelLabel },
    { label: t('session_work_mode'), value: t(`session_mode_${mode}`) },
    ...permissionRows(details.permissionPolicy, t),
  ].map((row) => ({ ...row, value: row.value || '—' }));
}

function permissionRows(policy: SessionDetails['permissionPolicy'], t: TFunction): RuntimeRow[] {
  if (policy && managedAgentExecutionMode(policy) === 'native-full') {
    return [{ label: t('agents_run_access'), value: t('agents_run_access_full') }];
  }
  const files = policy ? fileAccessText(policy.fileAccess, t) : '';
  const tools = policy ? summarizeGrantedCapabilities(policy, t) : '';
  return [
    { label: t('agents_file_access'), value: files },
    { label: t('agents_external_capabilities'), value: tools },
  ];
}

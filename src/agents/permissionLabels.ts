import type { TFunction } from 'i18next';
import {
  MANAGED_AGENT_EXTERNAL_CAPABILITIES,
  type ManagedAgentExecutionMode,
  type ManagedAgentExternalCapability,
  type PermissionPolicy,
} from '@/model/agent/permissionPolicy';
import { ownValue } from '@/model/value/ownValue';

const EXECUTION_MODES = {
  'native-full': 'agents_run_access_full',
  restricted: 'agents_run_access_restricted',
} as const;

const FILE_ACCESS = {
  'workspace-read': 'agents_file_access_workspace_read',
  'workspace-write': 'agents_file_access_workspace_write',
  'host-full': 'agents_file_access_host_full',
} as const;

const CAPABILITIES = {
  commandNetwork: 'agents_external_command_network',
  webSearch: 'agents_external_web_search',
  browser: 'agents_external_browser',
  computerUse: 'agents_external_computer_use',
  mcp: 'agents_external_mcp',
} as const;

export const managedAgentExecutionModeKey = (mode: ManagedAgentExecutionMode) =>
  EXECUTION_MODES[mode];

/** Empty for an access that only newer versions of the app know. */
export function fileAccessText(access: string, t: TFunction): string {
  const key = ownValue(FILE_ACCESS, access);
  return key ? t(key) : '';
}

export const managedAgentCapabilityKey = (capability: ManagedAgentExternalCapability) =>
  CAPABILITIES[capability];

/** Names at most two capabilities, and adds the total number if there are more. */
export function formatExternalCapabilities(texts: readonly string[], t: TFunction): string {
  const [first, second] = texts;
  if (first === undefined) return t('agents_external_disabled');
  if (second === undefined) return first;
  const items = t('agents_external_summary_pair', { first, second });
  if (texts.length === 2) return items;
  return t('agents_external_summary_more', { items, count: texts.length });
}

/** The capabilities that a restricted policy allows, in one line. */
export function summarizeGrantedCapabilities(policy: PermissionPolicy, t: TFunction): string {
  const granted = MANAGED_AGENT_EXTERNAL_CAPABILITIES.filter(
    (capability) => policy.externalCapabilities[capability],
  );
  const texts = granted.map((capability) => t(CAPABILITIES[capability]));
  return formatExternalCapabilities(texts, t);
}

import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY,
  type ManagedAgentExecutionMode,
  type ManagedAgentExternalCapability,
  type ManagedAgentFileAccess,
  type PermissionPolicy,
} from '@/model/agent/permissionPolicy';

/** Copies a policy with its capabilities, so that a change never affects another policy or a default. */
const copy = (policy: PermissionPolicy, change: Partial<PermissionPolicy>): PermissionPolicy => ({
  ...policy,
  externalCapabilities: { ...policy.externalCapabilities },
  ...change,
});

/** Changes the execution mode. "restricted" restores the permissions of the last restricted policy. */
export function withExecutionMode(
  { version }: PermissionPolicy,
  mode: ManagedAgentExecutionMode,
  lastRestricted = DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY,
): PermissionPolicy {
  const rights =
    mode === 'restricted' ? lastRestricted : DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY;
  return copy(rights, { version });
}

export const withFileAccess = (policy: PermissionPolicy, fileAccess: ManagedAgentFileAccess) =>
  copy(policy, { executionMode: 'restricted', fileAccess });

export function withCapabilityToggled(
  policy: PermissionPolicy,
  capability: ManagedAgentExternalCapability,
): PermissionPolicy {
  const held = policy.externalCapabilities;
  return { ...policy, externalCapabilities: { ...held, [capability]: !held[capability] } };
}

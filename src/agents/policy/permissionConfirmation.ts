import {
  managedAgentExecutionMode,
  type PermissionConfirmation,
  type PermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';

const hasHostAccess = (policy: PermissionPolicy): boolean =>
  managedAgentExecutionMode(policy) !== 'restricted' || policy.fileAccess === 'host-full';

/**
 * Whether the person has to confirm the policy for one specific executable. This is needed for
 * access to the whole computer, and for a restriction that the runtime can only partly enforce.
 */
export const needsPermissionConfirmation = (
  policy: PermissionPolicy,
  { managedAgentProtection: report }: MachineAgentInfo,
): boolean => hasHostAccess(policy) || report?.level === 'partial';

/** The confirmation to send with a draft. Undefined if none is needed or the executable is unknown. */
export function permissionConfirmation(
  policy: PermissionPolicy,
  runtime: MachineAgentInfo,
): PermissionConfirmation | undefined {
  const report = runtime.managedAgentProtection;
  if (!report?.executableFingerprint) return undefined;
  if (!needsPermissionConfirmation(policy, runtime)) return undefined;
  const { level, runtimeVersion, platform, executableFingerprint } = report;
  const executionMode = managedAgentExecutionMode(policy);
  return {
    runtimeAdapter: runtime.type,
    runtimeVersion,
    platform,
    executableFingerprint,
    executionMode,
    hostFullAccess: hasHostAccess(policy),
    limitedProtection: executionMode === 'restricted' && level !== 'hard',
  };
}

import type { MachineAgentInfo } from '@/model/machine';
import {
  managedAgentExecutionMode,
  type PermissionConfirmation,
  type PermissionPolicy,
} from '@/model/permissionPolicy';

/** Goes with host-wide access or a partly enforced restriction, where the executable is known. */
export function permissionConfirmation(
  policy: PermissionPolicy,
  { type, managedAgentProtection: report }: MachineAgentInfo,
): PermissionConfirmation | undefined {
  if (!report?.executableFingerprint) return undefined;
  const { level, runtimeVersion, platform, executableFingerprint } = report;
  const executionMode = managedAgentExecutionMode(policy);
  const isRestricted = executionMode === 'restricted';
  const hostFullAccess = !isRestricted || policy.fileAccess === 'host-full';
  if (!hostFullAccess && level !== 'partial') return undefined;
  return {
    runtimeAdapter: type,
    runtimeVersion,
    platform,
    executableFingerprint,
    executionMode,
    hostFullAccess,
    limitedProtection: isRestricted && level !== 'hard',
  };
}

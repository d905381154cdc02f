import {
  managedAgentExecutionMode,
  type PermissionConfirmation,
  type PermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';

const hasHostAccess = (policy: PermissionPolicy): boolean =>
  managedAgentExecutionMode(policy) !== 'restricted' || policy.fileAccess === 'host-full';

/** Host-wide access and a restriction that is only partly enforced hold for one executable alone. */
export const needsPermissionConfirmation = (
  policy: PermissionPolicy,
  { managedAgentProtection: report }: MachineAgentInfo,
): boolean => hasHostAccess(policy) || report?.level === 'partial';

/** Undefined where none is needed, or the executable is not known. */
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

import { nonEmptyText } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

export type ManagedAgentExecutionMode = 'native-full' | 'restricted';
export type ManagedAgentFileAccess = 'workspace-read' | 'workspace-write' | 'host-full';

/** What a person can allow or forbid an agent, in the order in which every screen lists it. */
export const MANAGED_AGENT_EXTERNAL_CAPABILITIES = [
  'commandNetwork',
  'webSearch',
  'browser',
  'computerUse',
  'mcp',
] as const;

export type ManagedAgentExternalCapability = (typeof MANAGED_AGENT_EXTERNAL_CAPABILITIES)[number];

/**
 * What a named ("managed") agent may do on its machine. The machine's daemon enforces these limits. May contain rights
 * that only newer versions of the app know. They are kept, so that renaming the agent doesn't change its rights.
 */
export interface PermissionPolicy {
  version: number;
  executionMode: ManagedAgentExecutionMode;
  /** Applies only in the mode "restricted". A "native-full" agent can access all files on the computer. */
  fileAccess: string;
  externalCapabilities: Record<ManagedAgentExternalCapability, boolean>;
}

/**
 * The person's consent to a policy for one specific program. It is sent with the agent's configuration if
 * the policy allows access to the whole computer, or if the machine can enforce the policy only in part.
 */
export interface PermissionConfirmation {
  runtimeAdapter: string;
  runtimeVersion?: string;
  platform?: string;
  executableFingerprint: string;
  executionMode: ManagedAgentExecutionMode;
  hostFullAccess: boolean;
  limitedProtection: boolean;
}

export const DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY: PermissionPolicy = freeze({
  version: 1,
  executionMode: 'native-full',
  fileAccess: 'host-full',
  externalCapabilities: {
    commandNetwork: true,
    webSearch: true,
    browser: true,
    computerUse: true,
    mcp: true,
  },
});

export const DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY: PermissionPolicy = freeze({
  version: 1,
  executionMode: 'restricted',
  fileAccess: 'workspace-write',
  externalCapabilities: {
    commandNetwork: false,
    webSearch: false,
    browser: false,
    computerUse: false,
    mcp: false,
  },
});

/** The policy of agents that were stored before permission policies existed. */
const FALLBACK_POLICIES = { legacy: DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY };

export function managedAgentExecutionMode(policy: PermissionPolicy): ManagedAgentExecutionMode {
  return policy.executionMode === 'restricted' ? 'restricted' : 'native-full';
}

/**
 * Reads a stored policy. Returns null if the value is not a policy. Missing fields get the defaults of the
 * policy's own mode, so that a restricted policy never gets the rights of full access.
 */
export function parseManagedAgentPermissionPolicy(value: unknown): PermissionPolicy | null {
  if (!isRecord(value)) return null;
  const { version, executionMode, fileAccess, externalCapabilities } = value;
  if (executionMode !== 'native-full' && executionMode !== 'restricted') return null;
  const defaults =
    executionMode === 'restricted'
      ? DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY
      : DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY;
  const capabilities = Object.entries(isRecord(externalCapabilities) ? externalCapabilities : {});
  const readable = capabilities.filter(([, isGranted]) => typeof isGranted === 'boolean');
  return {
    version: typeof version === 'number' ? version : defaults.version,
    executionMode,
    fileAccess: nonEmptyText(fileAccess) ?? defaults.fileAccess,
    externalCapabilities: { ...defaults.externalCapabilities, ...Object.fromEntries(readable) },
  };
}

/**
 * Returns a complete copy of the policy in an agent's record, or of the fallback if the record has none.
 * The fields have a fixed order, so that two equal policies have the same JSON text.
 */
export function resolveManagedAgentPermissionPolicy(
  value: unknown,
  fallback: keyof typeof FALLBACK_POLICIES = 'legacy',
): PermissionPolicy {
  const policy = parseManagedAgentPermissionPolicy(value) ?? FALLBACK_POLICIES[fallback];
  return { ...policy, externalCapabilities: { ...policy.externalCapabilities } };
}

function freeze(policy: PermissionPolicy): PermissionPolicy {
  Object.freeze(policy.externalCapabilities);
  return Object.freeze(policy);
}

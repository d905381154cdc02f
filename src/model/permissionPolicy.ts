export type ManagedAgentExecutionMode = 'native-full' | 'restricted';
export type ManagedAgentFileAccess = 'workspace-read' | 'workspace-write' | 'host-full';

/** In the order in which every screen lists them. */
export const MANAGED_AGENT_EXTERNAL_CAPABILITIES = [
  'commandNetwork',
  'webSearch',
  'browser',
  'computerUse',
  'mcp',
] as const;

export type ManagedAgentExternalCapability = (typeof MANAGED_AGENT_EXTERNAL_CAPABILITIES)[number];

/** What a managed agent may do on its machine. The machine's daemon enforces it. */
export interface PermissionPolicy {
  version: number;
  executionMode: ManagedAgentExecutionMode;
  /** Counts only in restricted mode; a native-full agent reaches every file of the account. */
  fileAccess: ManagedAgentFileAccess;
  externalCapabilities: Record<ManagedAgentExternalCapability, boolean>;
}

/** Sent with an agent's configuration when it grants host-wide access or is only partly enforced. */
export interface PermissionConfirmation {
  runtimeAdapter: string;
  runtimeVersion?: string;
  platform?: string;
  executableFingerprint: string;
  executionMode: ManagedAgentExecutionMode;
  hostFullAccess: boolean;
  limitedProtection: boolean;
}

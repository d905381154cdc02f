import type { MachineStatus } from '@/model/machine/machineStatus';

export interface ReasoningEffortOption {
  /** For example "low", "medium", "high", "xhigh", "ultra" or "max". */
  id: string;
  name?: string;
}

export interface MachineAgentModel {
  /** The id "default" stands for the agent's default model. */
  id: string;
  name: string;
  description?: string;
  provider?: string;
  isDefault?: boolean;
  supportedReasoningEfforts?: ReasoningEffortOption[];
  defaultReasoningEffort?: string;
}

type AcpCapability =
  | 'listSessions'
  | 'loadSession'
  | 'resumeSession'
  | 'modelConfig'
  | 'permission'
  | 'fileRead'
  | 'fileWrite'
  | 'terminal';

export interface AcpAuthMethod {
  id: string;
  /** "terminal": the person has to sign in on the machine itself. */
  type?: string;
}

/** How well the machine can enforce restrictions on a named ("managed") agent of this type. */
export interface ManagedAgentProtection {
  /** "hard", "partial" or another value. */
  level: string;
  executableFingerprint?: string;
  runtimeVersion?: string;
  platform?: string;
}

/** One agent installed on a machine, as the machine describes it. */
export interface MachineAgentInfo {
  /** Agent type id; matches an entry of the machine's `agentList`. */
  type: string;
  /**
   * "acp": the daemon talks to the agent over the Agent Client Protocol. Any other value, or none: a
   * "native" agent, which the daemon supports directly.
   */
  integration?: string;
  display?: { name?: string; version?: string };
  /** "unknown", "required" or "error"; any other text, usually "ready", means signed in. */
  authState?: string;
  /** `compatibility` "version_mismatch": the installed version is not supported. */
  runtime?: { compatibility?: string; cliVersion?: string };
  /** `status` "error": the agent's configuration on the machine is broken. */
  config?: { status?: string };
  supportsManagerMode?: boolean;
  acpCapabilities?: Partial<Record<AcpCapability, boolean>>;
  acpAuthMethods?: AcpAuthMethod[];
  managedAgentProtection?: ManagedAgentProtection;
  models?: MachineAgentModel[];
}

export type MachineAutoUpgrade = 'none' | 'patch';

/** A computer paired with the account. */
export interface Machine extends MachineStatus {
  id: string;
  name: string;
  os: string;
  agentList: string[];
  agents?: MachineAgentInfo[];
  paired: boolean;
  online: boolean;
  lastSeen: string;
  autoUpgrade: MachineAutoUpgrade;
  /** "granted": the machine belongs to another account, which shares it with this one. Absent: "owner". */
  role?: 'owner' | 'granted';
  permission?: 'view' | 'use' | 'full' | 'admin';
  ownerName?: string;
  /** Only the service's list of machines contains this field and the next two. */
  sharedCount?: number;
  sharedWith?: string[];
  pendingShareCount?: number;
}

/** A conversation that a person has had with an agent directly on the machine, without this service. */
export interface ExternalAgentSession {
  /** The agent's own id of the conversation. */
  agentSessionId: string;
  cwd: string;
  title?: string;
}

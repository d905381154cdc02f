import type { ProfileAvatar } from '@/model/account/authUser';
import type { PermissionConfirmation, PermissionPolicy } from '@/model/agent/permissionPolicy';
import type { RoomActivationMode } from '@/model/room/room';
import type { SessionManagerConfig } from '@/model/session/session';

export type AgentSessionMode = 'standard' | 'manager';

/** A session of a named agent, as the agent's record lists it. */
export interface AgentSessionLink {
  id: string;
  machineId: string;
  lastActivityAt: string;
  title: string;
  /** Present when the session serves a room. */
  room?: {
    roomId: string;
    roomName: string;
    status: string;
    activationMode: RoomActivationMode;
  };
}

/** A named agent of the account. It runs on one machine and has settings of its own. */
export interface Agent {
  id: string;
  displayName: string;
  description: string;
  avatar: ProfileAvatar | null;
  systemPrompt: string;
  machineId: string;
  machineName?: string;
  /** The agent type that runs this agent. Empty while the agent is not configured. */
  runtimeAdapter: string;
  workDir: string;
  /** Null: the default model of the agent type. */
  modelId: string | null;
  sessionMode: AgentSessionMode;
  managerConfig: SessionManagerConfig | null;
  permissionPolicy: PermissionPolicy;
  /**
   * False if the stored permissions can't be read. `permissionPolicy` then says full access, and saving the
   * agent would give it this access.
   */
  isEditable: boolean;
  /** "unavailable" and "recovering" mean that the agent cannot run at the moment. */
  availability: string;
  repairAction: 'retry' | 'configure' | null;
  pinnedAt: string | null;
  updatedAt: string;
  sessions: AgentSessionLink[];
}

/**
 * The settings of an agent that a person can edit, as they are sent to the service and to the agent's
 * machine.
 */
export interface AgentWorkspaceDraft {
  displayName: string;
  description: string;
  systemPrompt: string;
  machineId: string;
  runtimeAdapter: string | null;
  workDir: string;
  modelId: string | null;
  sessionMode: AgentSessionMode;
  managerConfig: SessionManagerConfig | null;
  permissionPolicy: PermissionPolicy;
  permissionConfirmation?: PermissionConfirmation;
}

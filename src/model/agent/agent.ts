import type { ProfileAvatar } from '@/model/account/authUser';
import type { PermissionConfirmation, PermissionPolicy } from '@/model/agent/permissionPolicy';
import type { RoomActivationMode } from '@/model/room/room';
import type { SessionManagerConfig } from '@/model/session/session';

export type AgentSessionMode = 'standard' | 'manager';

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

/** A named agent workspace of the account: one runtime on one machine, with its own settings. */
export interface Agent {
  id: string;
  displayName: string;
  description: string;
  avatar: ProfileAvatar | null;
  systemPrompt: string;
  machineId: string;
  machineName?: string;
  /** Agent type that runs it; empty while the agent is not configured. */
  runtimeAdapter: string;
  workDir: string;
  /** Null stands for the runtime's default model. */
  modelId: string | null;
  sessionMode: AgentSessionMode;
  managerConfig: SessionManagerConfig | null;
  permissionPolicy: PermissionPolicy;
  /** "unavailable" and "recovering" mean that the runtime is offline. */
  availability: string;
  repairAction: 'retry' | 'configure' | null;
  pinnedAt: string | null;
  updatedAt: string;
  sessions: AgentSessionLink[];
}

/** The editable form of an agent, as the service and the agent's machine receive it. */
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

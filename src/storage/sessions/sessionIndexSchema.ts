import { machineStatusColumns } from '@/model/machine/machineStatus';
import type { Schema } from '@/storage/database/schema';

export const sessionColumns = {
  id: 'TEXT PRIMARY KEY',
  agentIdentityId: 'TEXT',
  machineId: 'TEXT NOT NULL',
  userId: 'TEXT NOT NULL',
  agentType: 'TEXT NOT NULL',
  agentSessionId: 'TEXT',
  sourceMode: 'TEXT',
  modelId: 'TEXT',
  modelSource: "TEXT NOT NULL DEFAULT 'session'",
  agentDefaultModelId: 'TEXT',
  agentSystemPrompt: 'TEXT',
  title: "TEXT NOT NULL DEFAULT ''",
  status: "TEXT NOT NULL DEFAULT 'active'",
  workDir: "TEXT NOT NULL DEFAULT ''",
  lastMessagePreview: 'TEXT',
  lastMessagePreviewMessageId: 'TEXT',
  lastMessagePreviewAt: 'TEXT',
  lastVisibleEventAt: 'TEXT',
  lastUserMessageAt: 'TEXT',
  lastActivityAt: "TEXT NOT NULL DEFAULT ''",
  deletedAt: 'TEXT',
  createdAt: 'TEXT NOT NULL',
  updatedAt: 'TEXT NOT NULL',
  machineName: 'TEXT',
  userState: 'TEXT',
  activity: 'TEXT',
  externalChannel: 'TEXT',
  bodyStorageMode: "TEXT NOT NULL DEFAULT 'machine_local'",
  localReady: 'INTEGER NOT NULL DEFAULT 0',
  bodyRevision: 'INTEGER NOT NULL DEFAULT 0',
  indexRevision: 'INTEGER NOT NULL DEFAULT 0',
  lastBodyCommittedAt: 'TEXT',
  titleSource: "TEXT NOT NULL DEFAULT 'first_user_fallback'",
  titleRevision: 'INTEGER NOT NULL DEFAULT 0',
  titleLockedByUser: 'INTEGER NOT NULL DEFAULT 0',
  titleOriginEventId: 'TEXT',
  firstAvailableSeq: 'INTEGER',
  visibleMessageCount: 'INTEGER NOT NULL DEFAULT 0',
  lastVisibleMessageId: 'TEXT',
  attentionCount: 'INTEGER NOT NULL DEFAULT 0',
  lastAttentionId: 'TEXT',
  deletionRevision: 'INTEGER NOT NULL DEFAULT 0',
  localCreationState: 'TEXT',
  sessionMode: 'TEXT',
  managerConfig: 'TEXT',
  nativeSessionVisibility: 'TEXT',
  canManage: 'INTEGER',
  sharedMachineSession: 'INTEGER',
  ownerName: 'TEXT',
  ownerPhone: 'TEXT',
  ownerEmail: 'TEXT',
} as const;

/** The session's columns that contain JSON. Sessions are read with the parsed values. */
export const jsonSessionColumns: ReadonlySet<string> = new Set([
  'userState',
  'activity',
  'externalChannel',
  'managerConfig',
]);

export const machineColumns = {
  id: 'TEXT PRIMARY KEY',
  name: 'TEXT NOT NULL',
  os: 'TEXT NOT NULL',
  agentList: "TEXT NOT NULL DEFAULT '[]'",
  agents: 'TEXT',
  paired: 'INTEGER NOT NULL DEFAULT 0',
  online: 'INTEGER NOT NULL DEFAULT 0',
  lastSeen: 'TEXT NOT NULL',
  role: 'TEXT',
  permission: 'TEXT',
  ownerName: 'TEXT',
  ...machineStatusColumns,
} as const;

export const projectColumns = {
  id: 'TEXT PRIMARY KEY',
  machineId: 'TEXT NOT NULL',
  machineName: 'TEXT NOT NULL',
  machineOnline: 'INTEGER NOT NULL DEFAULT 0',
  workDir: 'TEXT NOT NULL',
  displayName: 'TEXT NOT NULL',
  lastActivityAt: 'TEXT NOT NULL',
  createdAt: 'TEXT NOT NULL',
  updatedAt: 'TEXT NOT NULL',
} as const;

const sessionDeletionColumns = {
  sessionId: 'TEXT PRIMARY KEY',
  deletedAt: 'TEXT NOT NULL',
  state: 'TEXT NOT NULL',
  nativeCleanupPolicy: "TEXT NOT NULL DEFAULT 'none'",
} as const;

export const sessionIndexSchema: Schema = {
  tables: {
    sessions: {
      columns: sessionColumns,
      // The stored sessions have no values in a new column. So the service's list of all sessions is read once more.
      beforeNewColumns:
        "DELETE FROM meta WHERE key IN ('sessionBackfillComplete', 'sessionBackfillCursor')",
    },
    machines: { columns: machineColumns },
    projects: { columns: projectColumns },
    session_deletions: { columns: sessionDeletionColumns },
    meta: { columns: { key: 'TEXT PRIMARY KEY', value: 'TEXT NOT NULL' } },
  },
  indexes: {
    idx_sessions_updated: 'sessions (updatedAt)',
    idx_sessions_last_activity: 'sessions (lastActivityAt)',
    idx_projects_activity: 'projects (lastActivityAt)',
    idx_session_deletions_state: 'session_deletions (state)',
  },
  uniqueIndexes: { idx_projects_machine_workdir: 'projects (machineId, workDir)' },
  retired: { messages: 'TABLE' },
};

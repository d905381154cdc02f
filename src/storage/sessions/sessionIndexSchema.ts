import type { Database } from '@/platform/database/types';
import { addMissingColumns, createTable } from '@/storage/database/tableColumns';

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
} as const;

export const machineColumns = {
  id: 'TEXT PRIMARY KEY',
  name: 'TEXT NOT NULL',
  os: 'TEXT NOT NULL',
  agentList: "TEXT NOT NULL DEFAULT '[]'",
  agents: 'TEXT',
  paired: 'INTEGER NOT NULL DEFAULT 0',
  online: 'INTEGER NOT NULL DEFAULT 0',
  lastSeen: 'TEXT NOT NULL',
  cliVersion: 'TEXT',
  autoUpgrade: "TEXT NOT NULL DEFAULT 'none'",
  sessionSyncProtocolVersion: 'INTEGER',
  sessionSyncDataEpoch: 'INTEGER',
  sessionSyncCapabilities: 'TEXT',
  daemonInstallationId: 'TEXT',
  remoteAccessDisabledAt: 'TEXT',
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

export async function initializeSessionIndexSchema(database: Database): Promise<void> {
  await database.exec(`
    DROP TABLE IF EXISTS messages;
    ${createTable('sessions', sessionColumns)}
    ${createTable('machines', machineColumns)}
    ${createTable('projects', projectColumns)}
    ${createTable('session_deletions', sessionDeletionColumns)}
    CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  `);
  await addMissingColumns(database, {
    sessions: sessionColumns,
    machines: machineColumns,
    session_deletions: sessionDeletionColumns,
  });
  // Indexes come last: an older file has only now gained some of their columns.
  await database.exec(`
    UPDATE sessions SET lastActivityAt = updatedAt
      WHERE lastActivityAt IS NULL OR lastActivityAt = '';
    CREATE INDEX IF NOT EXISTS idx_sessions_updated ON sessions (updatedAt);
    CREATE INDEX IF NOT EXISTS idx_sessions_last_activity ON sessions (lastActivityAt);
    CREATE UNIQUE INDEX IF NOT EXISTS idx_projects_machine_workdir ON projects (machineId, workDir);
    CREATE INDEX IF NOT EXISTS idx_projects_activity ON projects (lastActivityAt);
    CREATE INDEX IF NOT EXISTS idx_session_deletions_state ON session_deletions (state);
  `);
}

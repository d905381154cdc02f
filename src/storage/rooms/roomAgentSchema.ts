import type { Database } from '@/platform/database/types';

/** Records are stored whole in `payload`; the other columns are copies to find and sort them by. */
export async function initializeRoomAgentSchema(database: Database): Promise<void> {
  await database.exec(`
    CREATE TABLE IF NOT EXISTS room_summaries (
      accountId TEXT NOT NULL, roomId TEXT NOT NULL,
      updatedAt TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, roomId)
    );
    CREATE INDEX IF NOT EXISTS idx_room_summaries_account_updated
      ON room_summaries (accountId, updatedAt DESC);

    CREATE TABLE IF NOT EXISTS room_messages (
      accountId TEXT NOT NULL, roomId TEXT NOT NULL, messageId TEXT NOT NULL,
      sequenceKey TEXT NOT NULL, createdAt TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, roomId, messageId),
      UNIQUE (accountId, roomId, sequenceKey)
    );
    CREATE INDEX IF NOT EXISTS idx_room_messages_window
      ON room_messages (accountId, roomId, sequenceKey);

    CREATE TABLE IF NOT EXISTS room_members (
      accountId TEXT NOT NULL, roomId TEXT NOT NULL, membershipId TEXT NOT NULL,
      payload TEXT NOT NULL,
      PRIMARY KEY (accountId, roomId, membershipId)
    );

    CREATE TABLE IF NOT EXISTS room_sync_state (
      accountId TEXT NOT NULL, roomId TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, roomId)
    );

    CREATE TABLE IF NOT EXISTS room_join_requests (
      accountId TEXT NOT NULL, requestId TEXT NOT NULL,
      createdAt TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, requestId)
    );

    CREATE TABLE IF NOT EXISTS agent_workspaces (
      accountId TEXT NOT NULL, agentId TEXT NOT NULL,
      pinnedAt TEXT, updatedAt TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, agentId)
    );
    CREATE INDEX IF NOT EXISTS idx_agent_workspaces_account_updated
      ON agent_workspaces (accountId, pinnedAt DESC, updatedAt DESC);

    CREATE TABLE IF NOT EXISTS agent_private_configs (
      accountId TEXT NOT NULL, agentId TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, agentId)
    );

    CREATE TABLE IF NOT EXISTS agent_session_links (
      accountId TEXT NOT NULL, agentId TEXT NOT NULL, sessionId TEXT NOT NULL,
      lastActivityAt TEXT NOT NULL, payload TEXT NOT NULL,
      PRIMARY KEY (accountId, agentId, sessionId),
      UNIQUE (accountId, sessionId)
    );
    CREATE INDEX IF NOT EXISTS idx_agent_session_links_activity
      ON agent_session_links (accountId, agentId, lastActivityAt DESC);
  `);
}

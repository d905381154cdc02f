import type { Schema } from '@/storage/database/schema';

/** `payload` contains the whole record as JSON. The other columns are copies, used to find and sort rows. */
export const roomAgentSchema: Schema = {
  tables: {
    room_summaries: {
      columns: {
        accountId: 'TEXT NOT NULL',
        roomId: 'TEXT NOT NULL',
        updatedAt: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, roomId)'],
    },
    room_messages: {
      columns: {
        accountId: 'TEXT NOT NULL',
        roomId: 'TEXT NOT NULL',
        messageId: 'TEXT NOT NULL',
        sequenceKey: 'TEXT NOT NULL',
        createdAt: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: [
        'PRIMARY KEY (accountId, roomId, messageId)',
        'UNIQUE (accountId, roomId, sequenceKey)',
      ],
    },
    room_members: {
      columns: {
        accountId: 'TEXT NOT NULL',
        roomId: 'TEXT NOT NULL',
        membershipId: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, roomId, membershipId)'],
    },
    room_sync_state: {
      columns: {
        accountId: 'TEXT NOT NULL',
        roomId: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, roomId)'],
    },
    room_join_requests: {
      columns: {
        accountId: 'TEXT NOT NULL',
        requestId: 'TEXT NOT NULL',
        createdAt: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, requestId)'],
    },
    agent_workspaces: {
      columns: {
        accountId: 'TEXT NOT NULL',
        agentId: 'TEXT NOT NULL',
        pinnedAt: 'TEXT',
        updatedAt: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, agentId)'],
    },
    agent_private_configs: {
      columns: {
        accountId: 'TEXT NOT NULL',
        agentId: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, agentId)'],
    },
    agent_session_links: {
      columns: {
        accountId: 'TEXT NOT NULL',
        agentId: 'TEXT NOT NULL',
        sessionId: 'TEXT NOT NULL',
        lastActivityAt: 'TEXT NOT NULL',
        payload: 'TEXT NOT NULL',
      },
      keys: ['PRIMARY KEY (accountId, agentId, sessionId)', 'UNIQUE (accountId, sessionId)'],
    },
  },
  indexes: {
    idx_room_summaries_account_updated: 'room_summaries (accountId, updatedAt DESC)',
    idx_room_messages_window: 'room_messages (accountId, roomId, sequenceKey)',
    idx_agent_workspaces_account_updated:
      'agent_workspaces (accountId, pinnedAt DESC, updatedAt DESC)',
    idx_agent_session_links_activity:
      'agent_session_links (accountId, agentId, lastActivityAt DESC)',
  },
};

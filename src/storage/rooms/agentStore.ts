/*
 * Stores each agent in three tables and puts it together again on reading. The main row holds the
 * agent with its prompt, manager config and sessions blanked, a second table holds the prompt and
 * manager config, and a third has one row per session. Writes go through `writeAgents`, which must
 * run inside `change` because its four statements replace an agent as a whole. Reads go through
 * `SELECT_AGENTS` and `agentFromRow`, which lay the separate parts over the blanked fields.
 * Removing a machine also reaches into `room_members`, because members can be bound to the
 * sessions that disappear.
 */
import type { Agent } from '@/model/agent/agent';
import type { ReadList } from '@/model/read/answers';
import { readAgent } from '@/model/read/readAgent';
import {
  normalizeAgentWorkspacePermissionPolicy,
  projectAgentWorkspaceRuntimeUnavailable,
} from '@/model/room/roomAgents';
import { deepEqual } from '@/model/value/deepEqual';
import type { Database, Statements } from '@/platform/database/types';
import { fromJson } from '@/storage/database/fromJson';
import { createWriter, deleteRows, readPayloads } from '@/storage/database/payloadTables';
import { readStoredMember, type StoredRoomMember } from '@/storage/rooms/roomMemberStore';

/**
 * All three tables have `accountId` and `agentId` columns, so one condition on these columns fits
 * each of them. A new table for agents must have both columns too.
 */
const AGENT_TABLES = ['agent_workspaces', 'agent_private_configs', 'agent_session_links'];

/** The agent without the fields that have tables of their own. */
const agentIdentityPayload = (agent: Agent): Agent => ({
  ...normalizeAgentWorkspacePermissionPolicy(agent),
  systemPrompt: '',
  managerConfig: null,
  sessions: [],
});

/**
 * A member without a binding, or with an empty session id, gives false, and so does a member that
 * is not an agent, even if its session is in the set.
 */
export function roomMemberUsesSession(
  { payload }: StoredRoomMember,
  sessionIds: ReadonlySet<string>,
): boolean {
  const sessionId = payload.ownBinding?.kivoSessionId;
  return payload.principalType === 'agent' && !!sessionId && sessionIds.has(sessionId);
}

/**
 * The whole list is bound as one JSON parameter per statement, so the SQL stays the same for one
 * agent or a thousand. For an empty list `json_each` gives no rows, and nothing is changed.
 */
async function writeAgents(
  statements: Statements,
  accountId: string,
  agents: readonly Agent[],
): Promise<void> {
  // Each agent becomes an array such as `["a1", null, "…", "{…}"]`, whose positions match `->> 0`
  // to `->> 3`. The JSON null of an agent that is not pinned becomes an SQL NULL. The payload is
  // stringified separately, so that `->>` returns it as the JSON text to store.
  await statements.run(
    `INSERT OR REPLACE INTO agent_workspaces (accountId, agentId, pinnedAt, updatedAt, payload)
     SELECT ?, value ->> 0, value ->> 1, value ->> 2, value ->> 3 FROM json_each(?)`,
    [
      accountId,
      JSON.stringify(
        agents.map((agent) => [
          agent.id,
          agent.pinnedAt,
          agent.updatedAt,
          JSON.stringify(agentIdentityPayload(agent)),
        ]),
      ),
    ],
  );
  await statements.run(
    `INSERT OR REPLACE INTO agent_private_configs (accountId, agentId, payload)
     SELECT ?, value ->> 0, value ->> 1 FROM json_each(?)`,
    [
      accountId,
      JSON.stringify(
        agents.map(({ id, systemPrompt, managerConfig }) => [
          id,
          JSON.stringify({ systemPrompt, managerConfig }),
        ]),
      ),
    ],
  );
  // Removes the links first, because a session that the agent no longer has would otherwise stay.
  // The INSERT below has no OR REPLACE, so it would also fail on a link that still exists.
  await statements.run(
    `DELETE FROM agent_session_links
     WHERE accountId = ? AND agentId IN (SELECT value FROM json_each(?))`,
    [accountId, JSON.stringify(agents.map((agent) => agent.id))],
  );
  await statements.run(
    `INSERT INTO agent_session_links (accountId, agentId, sessionId, lastActivityAt, payload)
     SELECT ?, value ->> 0, value ->> 1, value ->> 2, value ->> 3 FROM json_each(?)`,
    [
      accountId,
      JSON.stringify(
        agents.flatMap((agent) =>
          agent.sessions.map((session) => [
            agent.id,
            session.id,
            session.lastActivityAt,
            JSON.stringify(session),
          ]),
        ),
      ),
    ],
  );
}

/** One statement, so that an agent is never read together with another version of its sessions. */
const SELECT_AGENTS = `
  SELECT agent.payload, config.payload AS config, (
    SELECT json_group_array(json(payload)) FROM (
      SELECT payload FROM agent_session_links AS link
      WHERE link.accountId = agent.accountId AND link.agentId = agent.agentId
      ORDER BY lastActivityAt DESC
    )
  ) AS sessions
  FROM agent_workspaces AS agent LEFT JOIN agent_private_configs AS config
    ON config.accountId = agent.accountId AND config.agentId = agent.agentId
  WHERE agent.accountId = ?`;

/**
 * `config` is null if the LEFT JOIN finds no private config. `sessions` is the text `[]` for an
 * agent without sessions, since `json_group_array` gives an empty array when there are no rows.
 */
interface AgentRow {
  payload: string;
  config: string | null;
  sessions: string;
}

/**
 * The order of the sources matters. The main payload comes first with its blanked fields, and the
 * config and the sessions then overwrite them. In the opposite order each agent would be read
 * without its prompt and sessions.
 */
const agentFromRow = (row: AgentRow): Agent | undefined =>
  readAgent(
    Object.assign({}, fromJson(row.payload), fromJson(row.config), {
      sessions: fromJson(row.sessions),
    }),
  );

/** The phone's replica of each account's agents. */
export function createAgentStore(opener: () => Promise<Database>) {
  const { change } = createWriter(opener);

  async function getAgents(accountId: string): Promise<Agent[]> {
    // SQLite treats NULL as smaller than any text, so the descending order puts agents without
    // `pinnedAt` last.
    const rows = await (await opener()).all<AgentRow>(
      `${SELECT_AGENTS} ORDER BY agent.pinnedAt DESC, agent.updatedAt DESC`,
      [accountId],
    );
    // A row that `readAgent` cannot read is left out, and the other agents are still returned.
    return rows.flatMap((row) => agentFromRow(row) ?? []);
  }

  /** Whether exactly these agents are stored. A list that has not changed is then not written again. */
  async function areStored(accountId: string, agents: readonly Agent[]): Promise<boolean> {
    // The given agents are normalized before the comparison, because they are also normalized when
    // written. A list that names an agent twice never counts as stored: two entries of `a1` have
    // length 2, but the map has only one entry for them.
    const stored = new Map((await getAgents(accountId)).map((agent) => [agent.id, agent]));
    return (
      stored.size === agents.length &&
      agents.every((agent) =>
        deepEqual(stored.get(agent.id), normalizeAgentWorkspacePermissionPolicy(agent)),
      )
    );
  }

  return {
    /** Pinned agents first, with the newest pin at the top. The others follow by their last change. */
    getAgents,

    async getAgent(accountId: string, agentId: string): Promise<Agent | null> {
      const row = await (await opener()).get<AgentRow>(`${SELECT_AGENTS} AND agent.agentId = ?`, [
        accountId,
        agentId,
      ]);
      // Null stands both for an agent that is not stored and for one whose record cannot be read.
      return (row && agentFromRow(row)) ?? null;
    },

    /**
     * Stores the list, and removes the agents that it lacks. If some records of the list could not be read, no
     * agent is removed, because the missing agents may be among these records.
     */
    async replaceAgents(accountId: string, agents: Readonly<ReadList<Agent>>): Promise<void> {
      if (await areStored(accountId, agents)) return;
      await change(async (statements) => {
        if (!agents.dropped)
          await deleteRows(statements, AGENT_TABLES, 'accountId = ?', [accountId]);
        await writeAgents(statements, accountId, agents);
      });
    },

    async upsertAgent(accountId: string, agent: Agent): Promise<void> {
      // Replaces the agent as a whole: stored sessions that `agent.sessions` lacks are deleted.
      await change((statements) => writeAgents(statements, accountId, [agent]));
    },

    async removeAgent(accountId: string, agentId: string): Promise<void> {
      await change((statements) =>
        deleteRows(statements, AGENT_TABLES, 'accountId = ? AND agentId = ?', [accountId, agentId]),
      );
    },

    /**
     * Call this after a machine was removed. The agents on this machine become unavailable. All agents lose
     * their sessions on it, and all rooms lose the members that used these sessions.
     */
    async markMachineAgentsUnavailable(accountId: string, machineId: string): Promise<void> {
      await change(async (statements) => {
        // The payload is read without its config and sessions, so these agents have a blank
        // prompt. That does no harm here, because only the main payload is written back, and it
        // has these fields blanked anyway.
        const agents = readPayloads(
          await statements.all(
            `SELECT payload FROM agent_workspaces
             WHERE accountId = ? AND payload ->> 'machineId' = ?`,
            [accountId, machineId],
          ),
          readAgent,
        );
        for (const agent of agents) {
          const unavailable = projectAgentWorkspaceRuntimeUnavailable(agent, machineId);
          await statements.run(
            'UPDATE agent_workspaces SET payload = ? WHERE accountId = ? AND agentId = ?',
            [JSON.stringify(agentIdentityPayload(unavailable)), accountId, agent.id],
          );
        }

        // Looks at the machine of the session, not of the agent, so an agent on another machine
        // can lose sessions too. RETURNING gives the ids of the deleted links, which are needed
        // below to find the members.
        const lost = await statements.all<{ sessionId: string }>(
          `DELETE FROM agent_session_links WHERE accountId = ? AND payload ->> 'machineId' = ?
           RETURNING sessionId`,
          [accountId, machineId],
        );
        // Ends only the search for members. The changes to the agents above are kept.
        if (lost.length === 0) return;
        const sessionIds = new Set(lost.map((link) => link.sessionId));
        const members = readPayloads(
          await statements.all('SELECT payload FROM room_members WHERE accountId = ?', [accountId]),
          readStoredMember,
        );
        // If `s1` and `s2` were lost, an agent member bound to `s2` is deleted, while one bound to
        // `s3` and all members that are not agents stay.
        for (const member of members) {
          if (!roomMemberUsesSession(member, sessionIds)) continue;
          await statements.run(
            'DELETE FROM room_members WHERE accountId = ? AND roomId = ? AND membershipId = ?',
            [accountId, member.roomId, member.id],
          );
        }
      });
    },

    // Empties only the agent tables. Room members that stand for these agents are not touched.
    async clearAgentAccount(accountId: string): Promise<void> {
      await change((statements) =>
        deleteRows(statements, AGENT_TABLES, 'accountId = ?', [accountId]),
      );
    },
  };
}

import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Session } from '@/model/session/session';
import { openDatabase } from '@/platform/database';
import type { Statements } from '@/platform/database/types';

const session: Session = {
  id: 's1',
  machineId: 'm1',
  userId: 'u1',
  agentType: 'claude',
  title: 'New',
  status: 'active',
  workDir: '/w',
  lastActivityAt: '2026-01-02T00:00:00.000Z',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-02T00:00:00.000Z',
};

/** Starts the app anew with the same database file. */
async function start() {
  vi.resetModules();
  const [{ getDb, withWrite, withWriteTransaction }, { db }] = await Promise.all([
    import('@/storage/database/database'),
    import('@/storage/database/db'),
  ]);
  return { getDb, withWrite, withWriteTransaction, db };
}

beforeEach(async () => {
  const file = await openDatabase('vantorel.db');
  const tables = await file.all<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table'",
  );
  for (const { name } of tables) await file.exec(`DROP TABLE ${name}`);
  await file.close();
});

describe('opening', () => {
  test('a file of an early version gets the missing tables and columns, and keeps its rows', async () => {
    const old = await openDatabase('vantorel.db');
    await old.exec(`
      CREATE TABLE messages (id TEXT);
      CREATE TABLE sessions (
        id TEXT PRIMARY KEY, machineId TEXT NOT NULL, userId TEXT NOT NULL, agentType TEXT NOT NULL,
        agentSessionId TEXT, title TEXT NOT NULL DEFAULT '', status TEXT NOT NULL DEFAULT 'active',
        workDir TEXT NOT NULL DEFAULT '', createdAt TEXT NOT NULL, updatedAt TEXT NOT NULL
      );
      CREATE TABLE machines (
        id TEXT PRIMARY KEY, name TEXT NOT NULL, os TEXT NOT NULL,
        agentList TEXT NOT NULL DEFAULT '[]', paired INTEGER NOT NULL DEFAULT 0,
        online INTEGER NOT NULL DEFAULT 0, lastSeen TEXT NOT NULL
      );
      CREATE TABLE session_deletions (
        sessionId TEXT PRIMARY KEY, deletedAt TEXT NOT NULL, state TEXT NOT NULL
      );
      INSERT INTO sessions (id, machineId, userId, agentType, title, createdAt, updatedAt)
        VALUES ('old', 'm1', 'u1', 'codex', 'Kept', '2025-01-01', '2025-02-02');
    `);
    await old.close();

    const { db, getDb } = await start();
    expect(await db.getSessionSyncTarget('old')).toMatchObject({
      title: 'Kept',
      lastActivityAt: '2025-02-02',
      modelSource: 'session',
      titleSource: 'first_user_fallback',
      nativeSessionVisibility: 'user',
      bodyRevision: 0,
    });
    await db.repairSessions();
    const repaired = await (await getDb()).get(
      "SELECT lastActivityAt FROM sessions WHERE id = 'old'",
    );
    expect(repaired).toEqual({ lastActivityAt: '2025-02-02' });
    await db.putSession(session);
    await db.putSessionDeletion({ sessionId: 'x', deletedAt: '2025-01-01', state: 'pending' });
    expect(await db.getPendingSessionDeletions()).toHaveLength(1);
    const tables = await (await getDb()).all("SELECT 1 FROM sqlite_master WHERE name = 'messages'");
    expect(tables).toEqual([]);
  });

  const readSchema = (database: Pick<Statements, 'all'>) =>
    database.all(
      `SELECT name, (SELECT json_group_array(name) FROM
         (SELECT name FROM pragma_table_info(part.name) ORDER BY name)) AS columns
       FROM sqlite_master AS part ORDER BY name`,
    );

  test.each([
    ['some tables', 'DROP TABLE machines; DROP TABLE room_messages; DROP TABLE meta'],
    [
      'some columns',
      `ALTER TABLE sessions DROP COLUMN userState; ALTER TABLE machines DROP COLUMN agents;
       ALTER TABLE personal_session_messages DROP COLUMN deliveryState`,
    ],
    ['some indexes', 'DROP INDEX idx_sessions_updated; DROP INDEX idx_projects_machine_workdir'],
    [
      'an indexed column',
      'DROP INDEX idx_sessions_last_activity; ALTER TABLE sessions DROP COLUMN lastActivityAt',
    ],
    [
      'nothing but has a dropped index',
      'CREATE INDEX idx_personal_body_state_lru ON sessions (id)',
    ],
  ])(
    'a file that lacks %s becomes like a new one, and the next start changes nothing',
    async (_, spoil) => {
      const created = await (await start()).getDb();
      const complete = await readSchema(created);
      await created.exec(spoil);
      expect(await readSchema(created)).not.toEqual(complete);

      const opened = await (await start()).getDb();
      expect(await readSchema(opened)).toEqual(complete);
      const version = await opened.get('PRAGMA schema_version');
      expect(await (await (await start()).getDb()).get('PRAGMA schema_version')).toEqual(version);
    },
  );

  test('a failed opening is tried again by the next caller', async () => {
    const file = await openDatabase('vantorel.db');
    // Opening fails, because it drops the old table `messages`, and SQLite refuses to drop a view as a table.
    await file.exec('CREATE VIEW messages AS SELECT 1');
    await file.close();
    const { db } = await start();
    await expect(Promise.all([db.getMachines(), db.getProjects()])).rejects.toThrow();

    const repaired = await openDatabase('vantorel.db');
    await repaired.exec('DROP VIEW messages');
    await repaired.close();
    expect(await db.getMachines()).toEqual([]);
  });
});

test('after a failed write, the next one runs and sees none of the failed changes', async () => {
  const { getDb, withWrite, withWriteTransaction } = await start();
  const connection = await getDb();
  const setVersion = "INSERT OR REPLACE INTO meta VALUES ('syncCacheVersion', ?)";
  const failing = withWriteTransaction(connection, async (statements) => {
    await statements.run(setVersion, ['never']);
    throw new Error('refused');
  });
  const next = withWrite(() =>
    connection.get("SELECT value FROM meta WHERE key = 'syncCacheVersion'"),
  );
  await expect(failing).rejects.toThrow('refused');
  expect(await next).toBeNull();
});

import type { Session } from '@/model/session/session';
import { openDatabase } from '@/platform/database';
import type { Database, SqlValue } from '@/platform/database/types';
import type { PersonalBodyDelta } from '@/storage/bodies/bodyRevision';
import { publishEveryReadySession } from '@/storage/bodies/personalSessionBodySchema';
import { createPersonalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { prepareDatabase } from '@/storage/database/database';
import { MobileSQLiteStore } from '@/storage/sessions/sessionIndexStore';

/** The milliseconds of each run: `ours` with the app's store, `plain` with plain SQL statements. */
export interface Timings {
  ours: number[];
  plain: number[];
}

const FILE = 'bench.db';
const BATCHES = 10;
const BATCH_SIZE = 10_000;
const SESSIONS = 1000;
const MESSAGE_COLUMNS = 9;
/** A statement can have 32,766 parameters, and each row has 9. */
const ROWS_A_STATEMENT = 3000;

async function time(task: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await task();
  return performance.now() - start;
}

function messageBatch(fromRevision: number): PersonalBodyDelta {
  const identity = { protocolVersion: 2, dataEpoch: 2, daemonInstallationId: 'bench' };
  const scope = { ...identity, sessionId: 'long', subscriptionId: 'bench' };
  const mutations = Array.from({ length: BATCH_SIZE }, (_, index) => {
    const revision = fromRevision + index + 1;
    const role = revision % 10 === 0 ? 'user' : 'agent';
    const payload = `Message ${revision}. ${'It says a little more than that. '.repeat(revision % 20)}`;
    const message = {
      id: `message-${revision}`,
      sessionId: 'long',
      role,
      ts: revision,
      payload,
    } as const;
    return { ...scope, revision, mutation: 'message', message, sequence: revision };
  });
  return { ...scope, fromRevision, toRevision: fromRevision + BATCH_SIZE, mutations };
}

/** Stores the messages in a copy of the app's table, with as few SQL statements as possible. */
async function storePlainly(database: Database, delta: PersonalBodyDelta): Promise<void> {
  const rows = delta.mutations.map(({ message, sequence, revision }): SqlValue[] => [
    'user',
    'long',
    message?.id ?? null,
    sequence ?? null,
    revision,
    message?.role ?? null,
    message?.ts ?? null,
    message?.payload ?? null,
    null,
  ]);
  const row = `(${Array(MESSAGE_COLUMNS).fill('?').join(', ')})`;
  await database.transaction(async (statements) => {
    for (let start = 0; start < rows.length; start += ROWS_A_STATEMENT) {
      const part = rows.slice(start, start + ROWS_A_STATEMENT);
      const values = part.map(() => row).join(', ');
      await statements.run(`INSERT INTO plain_messages VALUES ${values}`, part.flat());
    }
  });
}

async function createPlainTable(database: Database): Promise<void> {
  const schema = await database.all<{ sql: string }>(
    "SELECT sql FROM sqlite_master WHERE tbl_name = 'personal_session_messages' AND sql NOT NULL",
  );
  await database.exec('DROP TABLE IF EXISTS plain_messages');
  for (const { sql } of schema) {
    const renamed = sql.replace('personal_session_messages', 'plain_messages');
    await database.exec(renamed.replace(/INDEX \w+/, (name) => `${name}_plain`));
  }
}

async function fillSessions(database: Database): Promise<void> {
  const time = new Date(0).toISOString();
  const sessions = Array.from(
    { length: SESSIONS },
    (_, index): Session => ({
      id: `session-${index}`,
      machineId: `machine-${index % 3}`,
      userId: 'user',
      agentType: 'codex',
      title: `Session ${index}`,
      status: 'active',
      workDir: `/home/user/project-${index % 20}`,
      lastMessagePreview: 'The tests pass now. '.repeat(4),
      lastUserMessageAt: new Date(index * 1000).toISOString(),
      lastActivityAt: time,
      createdAt: time,
      updatedAt: time,
      bodyRevision: 1,
      indexRevision: 1,
    }),
  );
  await new MobileSQLiteStore(async () => database).putSessions(sessions);
  // The app lists a session only when its conversation is stored. These statements make all sessions count as
  // stored.
  await database.run(
    `INSERT INTO personal_session_body_state (accountId, sessionId, cachedBodyRevision, lastAccessedAt)
     SELECT userId, id, bodyRevision, updatedAt FROM sessions`,
  );
  await publishEveryReadySession(database);
}

/**
 * Measures storing 100,000 messages and reading the newest. Then stores 1,000 sessions, which `timeReload`
 * and `timePlainReload` read.
 */
export async function timeMessages(): Promise<{ store: Timings; read: Timings }> {
  const database = await openDatabase(FILE);
  await prepareDatabase(database);
  await new MobileSQLiteStore(async () => database).clearAll();
  await createPlainTable(database);
  const bodies = createPersonalSessionBodyStore(async () => database);

  const store: Timings = { ours: [], plain: [] };
  for (let batch = 0; batch < BATCHES; batch += 1) {
    const delta = messageBatch(batch * BATCH_SIZE);
    store.ours.push(await time(() => bodies.applyDelta('user', delta)));
    store.plain.push(await time(() => storePlainly(database, delta)));
  }

  const read: Timings = { ours: [], plain: [] };
  const readPlainly = () =>
    database.all(
      `SELECT * FROM plain_messages WHERE accountId = ? AND sessionId = ?
       ORDER BY sequence DESC LIMIT 50`,
      ['user', 'long'],
    );
  for (let turn = 0; turn < 50; turn += 1) {
    read.ours.push(await time(() => bodies.getMessages('user', 'long', { limit: 50 })));
    read.plain.push(await time(readPlainly));
  }

  await fillSessions(database);
  await database.close();
  return { store, read };
}

/**
 * Measures opening the file and reading from it. The first time after the page was loaded, this includes
 * starting SQLite.
 */
async function timeFromClosedFile(read: (database: Database) => Promise<unknown[]>) {
  const start = performance.now();
  const database = await openDatabase(FILE);
  try {
    if ((await read(database)).length < 50) throw new Error('The sessions are missing.');
    return performance.now() - start;
  } finally {
    await database.close();
  }
}

/** Reads the sessions that `timeMessages` has stored, as the app does at its start. */
export const timeReload = (): Promise<number> =>
  timeFromClosedFile(async (database) => {
    await prepareDatabase(database);
    return new MobileSQLiteStore(async () => database).getSessions();
  });

export const timePlainReload = (): Promise<number> =>
  timeFromClosedFile((database) =>
    database.all('SELECT * FROM sessions ORDER BY lastUserMessageAt DESC LIMIT 50'),
  );

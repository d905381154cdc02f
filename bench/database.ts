import type { Session } from '@/model/session';
import type { Database, SqlValue } from '@/platform/database/types';
import type { PersonalBodyDelta } from '@/storage/bodyRevision';
import { prepareDatabase } from '@/storage/database';
import { MobileSQLiteStore } from '@/storage/mobileSQLiteStore';
import { createPersonalSessionBodyStore } from '@/storage/personalSessionBodyStore';

export type OpenDatabase = (name: string) => Promise<Database>;

export interface DatabaseMeasurement {
  what: string;
  /** Milliseconds, ours and those of plain statements on the same binding in the same run. */
  ms: number;
  plainMs: number;
  aim: string;
  reached: boolean;
}

const FILE = 'bench.db';
const BATCHES = 10;
const BATCH_SIZE = 10_000;
const SESSIONS = 1000;
const MESSAGE_COLUMNS = 9;
/** SQLite takes 32,766 parameters in one statement. */
const ROWS_A_STATEMENT = 3000;

const median = (values: number[]): number =>
  values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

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

/** The same rows into a table of the same form, by the fastest plain statements there are. */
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
  await database.run(
    `INSERT INTO personal_session_body_state (accountId, sessionId, cachedBodyRevision, lastAccessedAt)
     SELECT userId, id, bodyRevision, updatedAt FROM sessions`,
  );
}

/** From a closed file to the list of sessions. In a fresh page it includes the start of SQLite. */
export async function measureReload(open: OpenDatabase): Promise<DatabaseMeasurement> {
  let database = await open(FILE);
  const ms = await time(async () => {
    await database.close();
    database = await open(FILE);
    await prepareDatabase(database);
    const sessions = await new MobileSQLiteStore(async () => database).getSessions();
    if (sessions.length < 50) throw new Error('The sessions are missing.');
  });
  const plainMs = await time(async () => {
    await database.close();
    database = await open(FILE);
    await database.all('SELECT * FROM sessions ORDER BY lastUserMessageAt DESC LIMIT 50');
  });
  await database.close();
  return {
    what: 'Reload to the first 50 sessions',
    ms,
    plainMs,
    aim: '< 150 ms',
    reached: ms < 150,
  };
}

export async function benchDatabase(open: OpenDatabase): Promise<DatabaseMeasurement[]> {
  const database = await open(FILE);
  await prepareDatabase(database);
  await createPlainTable(database);
  const bodies = createPersonalSessionBodyStore(async () => database);

  const stored: number[] = [];
  const storedPlainly: number[] = [];
  for (let batch = 0; batch < BATCHES; batch += 1) {
    const delta = messageBatch(batch * BATCH_SIZE);
    stored.push(await time(() => bodies.applyDelta('user', delta)));
    storedPlainly.push(await time(() => storePlainly(database, delta)));
  }

  const read: number[] = [];
  const readPlainly: number[] = [];
  for (let turn = 0; turn < 20; turn += 1) {
    read.push(await time(() => bodies.getMessages('user', 'long', { limit: 50 })));
    readPlainly.push(
      await time(() =>
        database.all(
          `SELECT * FROM plain_messages WHERE accountId = ? AND sessionId = ?
           ORDER BY sequence DESC LIMIT 50`,
          ['user', 'long'],
        ),
      ),
    );
  }
  await fillSessions(database);
  await database.close();

  const [storeMs, plainStoreMs] = [median(stored), median(storedPlainly)];
  const [readMs, plainReadMs] = [median(read), median(readPlainly)];
  return [
    {
      what: '10,000 messages stored in one batch',
      ms: storeMs,
      plainMs: plainStoreMs,
      aim: 'within 3 times',
      reached: storeMs <= 3 * plainStoreMs,
    },
    {
      what: 'The newest 50 of 100,000 messages',
      ms: readMs,
      plainMs: plainReadMs,
      aim: '< 5 ms',
      reached: readMs < 5,
    },
    await measureReload(open),
  ];
}

export const formatMeasurement = ({
  what,
  ms,
  plainMs,
  aim,
  reached,
}: DatabaseMeasurement): string =>
  `${reached ? '✓' : '✗'} ${what}: ${ms.toFixed(1)} ms, ${(ms / plainMs).toFixed(1)} times plain SQLite (aim: ${aim})`;

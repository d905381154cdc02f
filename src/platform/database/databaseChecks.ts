import type { Database } from './types';

type Open = () => Promise<Database>;
type Check = (database: Database, open: Open) => Promise<void>;

function expectEqual(actual: unknown, expected: unknown): void {
  const [got, wanted] = [JSON.stringify(actual), JSON.stringify(expected)];
  if (got !== wanted) throw new Error(`expected ${wanted}, got ${got}`);
}

const readWords = async (database: Pick<Database, 'all'>) =>
  (await database.all<{ word: string }>('SELECT word FROM words ORDER BY rowid')).map(
    (row) => row.word,
  );

const addWord = (database: Pick<Database, 'run'>, word: string) =>
  database.run('INSERT INTO words (word) VALUES (?)', [word]);

const checks: Record<string, Check> = {
  'values are read back unchanged': async (database) => {
    const values = [
      "'; DROP TABLE words; --",
      '密码 🔑\n',
      '\uFEFFname,size',
      '',
      null,
      -1,
      0.5,
      2 ** 52,
      'x'.repeat(5000),
    ];
    const row = await database.get<Record<string, unknown>>(
      `SELECT ${values.map((_, index) => `? AS v${index}`).join(', ')}`,
      values,
    );
    expectEqual(Object.values(row ?? {}), values);
    expectEqual(await database.get('SELECT word FROM words'), null);
  },

  'a batch of rows can be passed as one JSON text': async (database) => {
    const rows = [
      ['"密码" 🔑\\', 2 ** 52],
      ['\uFEFF密码 🔑'.repeat(50_000), null],
    ];
    const found = await database.all<object>('SELECT value ->> 0, value ->> 1 FROM json_each(?)', [
      JSON.stringify(rows),
    ]);
    expectEqual(found.map(Object.values), rows);
  },

  'the error of a refused statement says why': async (database) => {
    const failure = await database.run('INSERT INTO words VALUES (?)', [null]).catch(String);
    expectEqual(/NOT NULL constraint failed/.test(String(failure)) || failure, true);
  },

  'run returns the number of changed rows': async (database) => {
    await addWord(database, 'one');
    await addWord(database, 'two');
    expectEqual(await database.run("UPDATE words SET word = 'same'"), 2);
    expectEqual(await database.run("DELETE FROM words WHERE word = 'none'"), 0);
  },

  'a query waits for the end of a transaction': async (database) => {
    const transaction = database.transaction(async (statements) => {
      await addWord(statements, 'first');
      await new Promise((resolve) => setTimeout(resolve, 5));
      await addWord(statements, 'second');
    });
    expectEqual(await readWords(database), ['first', 'second']);
    await transaction;
  },

  'a rollback keeps the writes of other callers': async (database) => {
    let foreign: Promise<unknown> = Promise.resolve();
    const failure = await database
      .transaction(async (statements) => {
        await addWord(statements, 'lost');
        foreign = addWord(database, 'foreign');
        await statements.run('INSERT INTO nowhere VALUES (1)');
      })
      .catch((error: unknown) => error);
    expectEqual(failure instanceof Error, true);
    await foreign;
    expectEqual(await readWords(database), ['foreign']);
  },

  'a statement that was not awaited stays inside its transaction': async (database) => {
    await database
      .transaction(async (statements) => {
        void addWord(statements, 'late');
        throw new Error('refused');
      })
      .catch(() => {});
    expectEqual(await readWords(database), []);
  },

  'a committed row is still there after the database was closed and opened again': async (
    database,
    open,
  ) => {
    await database.transaction((statements) => addWord(statements, 'kept'));
    await database.close();
    const reopened = await open();
    const words = await readWords(reopened);
    await reopened.close();
    expectEqual(words, ['kept']);
  },
};

/**
 * The checks that every SQLite library has to pass, in Node and in a page. `run` needs a function that
 * opens a database file. The check overwrites this file.
 */
export const databaseChecks = Object.entries(checks).map(([name, check]) => ({
  name,
  async run(open: Open): Promise<void> {
    const database = await open();
    try {
      await database.exec(`
        PRAGMA journal_mode = WAL;
        DROP TABLE IF EXISTS words;
        CREATE TABLE words (word TEXT NOT NULL);
      `);
      await check(database, open);
    } finally {
      await database.close().catch(() => {});
    }
  },
}));

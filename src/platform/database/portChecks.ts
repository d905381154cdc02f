import type { Database } from './types';

type Open = () => Promise<Database>;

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

/**
 * What every binding must hold to. Plain functions, so that the same checks run in Node and in a
 * page; each gets an opener of one database with an empty table `words (word)`.
 */
export const portChecks: Record<string, (open: Open) => Promise<void>> = {
  'values come back as they were bound': async (open) => {
    const database = await open();
    const values = [
      "'; DROP TABLE words; --",
      '密码 🔑\n',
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

  'run tells how many rows changed': async (open) => {
    const database = await open();
    await addWord(database, 'one');
    await addWord(database, 'two');
    expectEqual(await database.run("UPDATE words SET word = 'same'"), 2);
    expectEqual(await database.run("DELETE FROM words WHERE word = 'none'"), 0);
  },

  'a reader waits for the end of a transaction': async (open) => {
    const database = await open();
    const transaction = database.transaction(async (statements) => {
      await addWord(statements, 'first');
      await new Promise((resolve) => setTimeout(resolve, 5));
      await addWord(statements, 'second');
    });
    expectEqual(await readWords(database), ['first', 'second']);
    await transaction;
  },

  'a rollback takes no foreign write with it': async (open) => {
    const database = await open();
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

  'a statement that nobody waited for stays inside its transaction': async (open) => {
    const database = await open();
    await database
      .transaction(async (statements) => {
        void addWord(statements, 'late');
        throw new Error('refused');
      })
      .catch(() => {});
    expectEqual(await readWords(database), []);
  },

  'what was committed is there after closing and opening again': async (open) => {
    const first = await open();
    await first.transaction((statements) => addWord(statements, 'kept'));
    await first.close();
    const second = await open();
    expectEqual(await readWords(second), ['kept']);
    await second.close();
  },
};

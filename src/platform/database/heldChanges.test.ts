import Sqlite from 'better-sqlite3';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDatabase } from '@/platform/database/createDatabase';
import { createNodeDriver } from '@/platform/database/node';
import { type DiskState, onDisk } from '@/platform/database/testing/disk';
import type { Database, DatabaseDriver, Statements } from '@/platform/database/types';

let disk: DiskState;
let file: Sqlite.Database;
let driver: DatabaseDriver;
let database: Database;
const onHolding = vi.fn();

beforeEach(async () => {
  disk = 'good';
  onHolding.mockClear();
  file = new Sqlite(':memory:');
  driver = createNodeDriver(
    () => file,
    () => file.close(),
  );
  database = createDatabase(
    onDisk(driver, () => disk),
    onHolding,
  );
  await database.exec('CREATE TABLE words (word TEXT PRIMARY KEY)');
});
afterEach(() => void file.close());

const add = (word: string, to: Pick<Statements, 'run'> = database) =>
  to.run('INSERT INTO words VALUES (?)', [word]);
const words = async () =>
  (await database.all<{ word: string }>('SELECT word FROM words')).map(({ word }) => word);

test('on a full disk changes can be read immediately, and are written when there is space again', async () => {
  await add('before');
  disk = 'full';
  await add('alone');
  await database.transaction(async (statements) => {
    await add('one', statements);
    await add('other', statements);
  });
  const refused = database.transaction(async (statements) => {
    await add('never', statements);
    await add('one', statements);
  });
  await expect(refused).rejects.toThrow('UNIQUE');
  await expect(add('alone')).rejects.toThrow('UNIQUE');
  await database.all("DELETE FROM words WHERE word = 'before' RETURNING word");
  expect(onHolding.mock.calls).toEqual([[new Error('database or disk is full')]]);

  const held = ['alone', 'one', 'other'];
  expect(await words()).toEqual(held);
  await expect(database.save()).rejects.toThrow('full');
  expect(await words()).toEqual(held);

  disk = 'good';
  await database.save();
  expect([file.inTransaction, onHolding.mock.lastCall]).toEqual([false, [null]]);
  await add('after');
  expect(await words()).toEqual([...held, 'after']);
});

test('a transaction loses nothing when the disk becomes full before its commit, and its operation runs only once', async () => {
  const operation = vi.fn(async (statements: Statements) => {
    await add('first', statements);
    disk = 'full';
    await add('second', statements);
    return 'done';
  });
  expect(await database.transaction(operation)).toBe('done');
  expect([await words(), operation.mock.calls.length]).toEqual([['first', 'second'], 1]);
});

test("calls fail while the disk can't be read, and work again afterwards", async () => {
  disk = 'gone';
  await expect(words()).rejects.toThrow('I/O');
  await expect(database.transaction((statements) => add('lost', statements))).rejects.toThrow(
    'I/O',
  );
  disk = 'good';
  await add('kept');
  await database.save();
  expect([await words(), file.inTransaction]).toEqual([['kept'], false]);
});

test('many changes of the same rows on a full disk are held as a few statements', async () => {
  await add('text');
  disk = 'full';
  for (let turn = 0; turn < 1000; turn += 1) {
    await database.run('UPDATE words SET word = ?', [`text ${turn}`]);
  }
  const run = vi.spyOn(driver, 'run');
  await expect(database.save()).rejects.toThrow('full');
  expect([await words(), run.mock.calls.length]).toEqual([['text 999'], 2]);
});

const CHANGES = [
  'INSERT INTO counts VALUES (?, ?)',
  'INSERT OR REPLACE INTO counts VALUES (?, ?)',
  'INSERT INTO counts VALUES (?, ?) ON CONFLICT DO UPDATE SET count = excluded.count',
  'UPDATE counts SET count = count + 1 WHERE word = ? OR count = ?',
  'DELETE FROM counts WHERE word = ? OR count = ?',
];
const change = fc.tuple(
  fc.constantFrom(...CHANGES),
  fc.constantFrom('a', 'b', 'c', 'd'),
  fc.nat(9),
);
const steps = fc.array(
  fc.oneof(
    fc.constantFrom<DiskState | 'save' | 'work'>('good', 'full', 'full', 'gone', 'save', 'work'),
    fc.array(change, { minLength: 1, maxLength: 4 }),
  ),
  { maxLength: 40, size: 'max' },
);

test('after any failures of the disk, the file has each successful change exactly once', async () => {
  await fc.assert(
    fc.asyncProperty(steps, async (run) => {
      disk = 'good';
      const twin = new Sqlite(':memory:');
      const table = 'CREATE TABLE counts (word TEXT PRIMARY KEY, count INTEGER UNIQUE)';
      await database.exec(`DROP TABLE IF EXISTS counts; ${table}`);
      twin.exec(table);
      for (const step of run) {
        if (step === 'save') await database.save().catch(() => {});
        else if (typeof step === 'string' && step !== 'work') disk = step;
        else {
          // So many changes that they are replaced by the changed rows.
          const busy = Array.from({ length: 250 }, (_, turn) => [CHANGES[1], 'a', turn] as const);
          const changes = step === 'work' ? busy : step;
          await database
            .transaction(async (statements) => {
              for (const [sql, ...values] of changes) await statements.run(sql ?? '', values);
            })
            .then(
              () => changes.forEach(([sql, ...values]) => void twin.prepare(sql ?? '').run(values)),
              () => {},
            );
        }
      }
      disk = 'good';
      await database.save();
      const read = 'SELECT * FROM counts ORDER BY word';
      expect(file.inTransaction).toBe(false);
      expect(file.prepare(read).all()).toEqual(twin.prepare(read).all());
    }),
    { numRuns: 100 },
  );
});

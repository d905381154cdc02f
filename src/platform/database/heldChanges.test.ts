import Sqlite from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDatabase } from '@/platform/database/createDatabase';
import { createNodeDriver } from '@/platform/database/node';
import { type DiskState, onDisk } from '@/platform/database/testing/disk';
import type { Database, Statements } from '@/platform/database/types';

let disk: DiskState;
let file: Sqlite.Database;
let database: Database;
const onHolding = vi.fn();

beforeEach(async () => {
  disk = 'good';
  onHolding.mockClear();
  file = new Sqlite(':memory:');
  const driver = createNodeDriver(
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

test('on a full disk every change counts at once, and is written when there is space', async () => {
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

test('a transaction whose end the disk refuses loses nothing, and need not run again', async () => {
  const operation = vi.fn(async (statements: Statements) => {
    await add('first', statements);
    disk = 'full';
    await add('second', statements);
    return 'done';
  });
  expect(await database.transaction(operation)).toBe('done');
  expect([await words(), operation.mock.calls.length]).toEqual([['first', 'second'], 1]);
});

test('a disk that gives nothing back fails the caller, and is used again when it does', async () => {
  disk = 'gone';
  await expect(words()).rejects.toThrow('I/O');
  await expect(database.transaction((statements) => add('lost', statements))).rejects.toThrow(
    'I/O',
  );
  disk = 'good';
  await add('kept');
  expect([await words(), onHolding.mock.calls]).toEqual([['kept'], []]);
});

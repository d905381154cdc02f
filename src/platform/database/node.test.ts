import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, test } from 'vitest';
import { openDatabase } from '@/platform/database/node';
import { portChecks } from '@/platform/database/portChecks';

const directory = mkdtempSync(join(tmpdir(), 'database-'));
afterAll(() => rmSync(directory, { recursive: true }));

describe.each([
  ['a file', (name: string) => join(directory, `${name}.db`)],
  ['memory', (name: string) => name],
])('the database port on %s', (_, locate) => {
  test.each(Object.entries(portChecks))('%s', async (name, check) => {
    await check(async () => {
      const database = await openDatabase(locate(name));
      await database.exec('CREATE TABLE IF NOT EXISTS words (word TEXT)');
      return database;
    });
  });
});

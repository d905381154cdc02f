import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, test, vi } from 'vitest';
import { openDatabase } from '@/platform/database/node';
import { portChecks } from '@/platform/database/portChecks';

function runChecks() {
  test.each(Object.entries(portChecks))('%s', async (name, check) => {
    await check(async () => {
      const database = await openDatabase(name);
      await database.exec('CREATE TABLE IF NOT EXISTS words (word TEXT)');
      return database;
    });
  });
}

describe('a database in memory', runChecks);

describe('a database file', () => {
  const directory = mkdtempSync(join(tmpdir(), 'database-'));
  beforeAll(() => void vi.stubEnv('DATABASE_DIRECTORY', directory));
  afterAll(() => {
    vi.unstubAllEnvs();
    rmSync(directory, { recursive: true });
  });
  runChecks();
});

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, test, vi } from 'vitest';
import { databaseChecks } from '@/platform/database/databaseChecks';
import { openDatabase } from '@/platform/database/node';

function runChecks() {
  test.each(databaseChecks)('$name', ({ run }) => run(() => openDatabase('checks.db')));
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

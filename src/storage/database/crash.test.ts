import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CrashWriterReport } from '@/storage/database/testing/crashWriter';

const BATCH_SIZE = 20;
const directory = mkdtempSync(join(tmpdir(), 'crash-'));
const writer = join(directory, 'writer.cjs');

beforeAll(() =>
  build({
    entryPoints: [join(__dirname, 'testing/crashWriter.ts')],
    outfile: writer,
    bundle: true,
    platform: 'node',
    external: ['better-sqlite3'],
    plugins: [
      {
        // Replaces the phone's database by the one for Node.
        name: 'device',
        setup: ({ onResolve }) =>
          onResolve({ filter: /^@\/platform\/database$/ }, () => ({
            path: join(__dirname, '../../platform/database/node.ts'),
          })),
      },
    ],
  }),
);
afterAll(() => rmSync(directory, { recursive: true }));

/**
 * Starts the writer and kills it a moment after it has printed `afterLines` lines. The first line is printed
 * before the database is opened, so with 1 the writer is killed while it opens the database. Returns
 * everything that the writer has reported.
 */
async function writeUntilKilled(
  databaseDirectory: string,
  afterLines: number,
): Promise<CrashWriterReport> {
  const child = spawn(process.execPath, [writer, String(BATCH_SIZE)], {
    env: {
      ...process.env,
      NODE_PATH: join(process.cwd(), 'node_modules'),
      DATABASE_DIRECTORY: databaseDirectory,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  let killIsPlanned = false;
  child.stdout.on('data', (chunk) => {
    output += chunk;
    if (killIsPlanned || output.split('\n').length <= afterLines) return;
    killIsPlanned = true;
    setTimeout(() => child.kill('SIGKILL'), Math.random() * 15);
  });
  const signal = await new Promise((resolve) => child.on('close', (_, by) => resolve(by)));
  expect(signal).toBe('SIGKILL');
  const lines = output.split('\n').slice(0, -1);
  return Object.assign({}, ...lines.map((line) => JSON.parse(line)));
}

test('a writer that is killed a hundred times loses no completed write and stores no batch by half', async () => {
  const lanes = Array.from({ length: 5 }, async (_, lane) => {
    const databaseDirectory = join(directory, String(lane));
    mkdirSync(databaseDirectory);
    let done = { messages: 0, machines: 0 };
    // Each run uses the same database, and first reports what it has found there.
    for (let run = 0; run <= 20; run += 1) {
      const { found, ...reported } = await writeUntilKilled(databaseDirectory, 1 + (run % 7));
      if (found) {
        const [machine = '0'] = found.machines;
        expect(found.revision).toBeGreaterThanOrEqual(done.messages);
        expect(found.revision % BATCH_SIZE).toBe(0);
        expect(found.messages).toBe(found.revision);
        expect(Number(machine)).toBeGreaterThanOrEqual(done.machines);
        expect(found.machines).toEqual(Array(machine === '0' ? 0 : BATCH_SIZE).fill(machine));
      }
      done = { ...done, ...reported };
    }
    expect(done.machines).toBeGreaterThan(0);
  });
  await Promise.all(lanes);
}, 120_000);

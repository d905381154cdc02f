import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CrashWriterReport } from '@/storage/crashWriter';

const BATCH_SIZE = 20;
const directory = mkdtempSync(join(tmpdir(), 'crash-'));
const writer = join(directory, 'writer.cjs');

beforeAll(() =>
  build({
    entryPoints: [join(__dirname, 'crashWriter.ts')],
    outfile: writer,
    bundle: true,
    platform: 'node',
    external: ['better-sqlite3'],
    alias: { '@/platform/database': join(__dirname, '../platform/database/node.ts') },
  }),
);
afterAll(() => rmSync(directory, { recursive: true }));

/** Ends the writer a moment after its start, wherever it is by then; gives all that it told. */
async function writeUntilKilled(databaseDirectory: string): Promise<CrashWriterReport> {
  const child = spawn(process.execPath, [writer, String(BATCH_SIZE)], {
    env: {
      ...process.env,
      NODE_PATH: join(process.cwd(), 'node_modules'),
      DATABASE_DIRECTORY: databaseDirectory,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  child.stdout.on('data', (chunk) => {
    if (!output) setTimeout(() => child.kill('SIGKILL'), Math.random() * 60);
    output += chunk;
  });
  const signal = await new Promise((resolve) => child.on('close', (_, by) => resolve(by)));
  expect(signal).toBe('SIGKILL');
  const lines = output.split('\n').slice(0, -1);
  return Object.assign({}, ...lines.map((line) => JSON.parse(line)));
}

test('a writer killed a hundred times loses nothing it has acknowledged and leaves no half batch', async () => {
  let checked = 0;
  const lanes = Array.from({ length: 10 }, async (_, lane) => {
    const databaseDirectory = join(directory, String(lane));
    mkdirSync(databaseDirectory);
    let done = { messages: 0, machines: 0 };
    for (let kill = 0; kill < 10; kill += 1) {
      const { found, ...told } = await writeUntilKilled(databaseDirectory);
      if (found) {
        const [machine = '0'] = found.machines;
        expect(found.revision).toBeGreaterThanOrEqual(done.messages);
        expect(found.revision % BATCH_SIZE).toBe(0);
        expect(found.messages).toBe(found.revision);
        expect(Number(machine)).toBeGreaterThanOrEqual(done.machines);
        expect(found.machines).toEqual(Array(machine === '0' ? 0 : BATCH_SIZE).fill(machine));
        checked += done.messages > 0 ? 1 : 0;
      }
      done = { ...done, ...told };
    }
  });
  await Promise.all(lanes);
  expect(checked).toBeGreaterThan(20);
}, 60_000);

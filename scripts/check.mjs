import { bin, main, run } from './lib/run.mjs';

/** Checks types and lint at the same time, and reports the errors of both. */
export async function check() {
  const results = await Promise.allSettled([
    run(bin('tsc'), ['--noEmit'], { quiet: true }),
    run(bin('biome'), ['check', '--error-on-warnings'], { quiet: true }),
  ]);
  const complaints = results.flatMap(({ reason }) => reason?.message ?? []);
  if (complaints.length > 0) throw new Error(complaints.join('\n\n'));
}

if (process.argv[1]?.endsWith('check.mjs')) main(check);

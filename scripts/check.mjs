import { bin, run } from './lib/run.mjs';

/** Types and lint side by side. */
export async function check() {
  const results = await Promise.allSettled([
    run(bin('tsc'), ['--noEmit'], { quiet: true }),
    run(bin('biome'), ['check', '--error-on-warnings'], { quiet: true }),
  ]);
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}

if (process.argv[1]?.endsWith('check.mjs'))
  check().catch((error) => {
    console.error(error.message);
    process.exitCode = 1;
  });

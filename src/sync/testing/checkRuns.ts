import fc from 'fast-check';
import { seed } from '@/sync/testing/seed';

/** Time for reducing a failure to fewer steps. */
const SHRINK_MS = 40_000;
/** A run takes half a second. The limit ends a run that hangs, but not a slow one on a busy computer. */
const RUN_MS = 10_000;

/** The time limit of a test that makes this many runs. */
export const timeFor = (numRuns: number): number => numRuns * RUN_MS + SHRINK_MS;

/** Makes random runs. After a failure, reports a run with as few steps as possible. */
export async function checkRuns<Plan>(
  property: fc.IAsyncProperty<Plan>,
  numRuns: number,
): Promise<void> {
  process.stdout.write(`SEED=${seed}\n`);
  const found = await fc.check(property, { seed, numRuns, endOnFailure: true });
  if (!found.failed) return;
  const path = found.counterexamplePath ?? undefined;
  const again = { seed, path, numRuns: 1, interruptAfterTimeLimit: SHRINK_MS };
  const shrunk = await fc.check(property, again);
  // Sockets and files are real, so the failure may not happen again in the reduced run.
  const failure = shrunk.counterexample ? shrunk : found;
  throw new Error(fc.defaultReportMessage(failure), { cause: failure.errorInstance });
}

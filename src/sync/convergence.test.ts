import fc from 'fast-check';
import { it } from 'vitest';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { roomScenario } from '@/sync/testing/roomScenario';
import { seed } from '@/sync/testing/seed';
import { seededRun } from '@/sync/testing/seededRun';

/** How many random runs the test makes. Set `RUNS` to search longer for a failure. */
const numRuns = Number(process.env.RUNS ?? 50);
/** A run takes half a second. The limit ends a run that hangs, but not a slow one on a busy computer. */
const RUN_MS = 10_000;
/** Time for reducing a failure to fewer steps. */
const SHRINK_MS = 40_000;

it('in the end has the same data as the service, whatever was lost, repeated or killed', {
  timeout: numRuns * RUN_MS + SHRINK_MS,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
  const property = seededRun([indexScenario, conversationScenario, roomScenario]);
  const found = await fc.check(property, { seed, numRuns, endOnFailure: true });
  if (!found.failed) return;
  const path = found.counterexamplePath ?? undefined;
  const again = { seed, path, numRuns: 1, interruptAfterTimeLimit: SHRINK_MS };
  const shrunk = await fc.check(property, again);
  // Sockets and files are real, so the failure may not happen again in the reduced run.
  const failure = shrunk.counterexample ? shrunk : found;
  throw new Error(fc.defaultReportMessage(failure), { cause: failure.errorInstance });
});

import fc from 'fast-check';
import { it } from 'vitest';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { roomScenario } from '@/sync/testing/roomScenario';
import { seed } from '@/sync/testing/seed';
import { seededRun } from '@/sync/testing/seededRun';

/** `RUNS` searches for longer. */
const numRuns = Number(process.env.RUNS ?? 50);
/** A run takes half a second. The limit only ends one that hangs: a busy machine plays them all. */
const RUN_MS = 10_000;
/** For the search for fewer steps that fail too. */
const SHRINK_MS = 40_000;

it('agrees with the service at rest, whatever was lost, repeated or killed', {
  timeout: numRuns * RUN_MS + SHRINK_MS,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
  const property = seededRun([indexScenario, conversationScenario, roomScenario]);
  const found = await fc.check(property, { seed, numRuns, endOnFailure: true });
  if (!found.failed) return;
  const path = found.counterexamplePath ?? undefined;
  const again = { seed, path, numRuns: 1, interruptAfterTimeLimit: SHRINK_MS };
  const shrunk = await fc.check(property, again);
  // Sockets and files are real, so a failure need not come a second time.
  const failure = shrunk.counterexample ? shrunk : found;
  throw new Error(fc.defaultReportMessage(failure), { cause: failure.errorInstance });
});

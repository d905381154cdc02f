import fc from 'fast-check';
import { it } from 'vitest';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { seededRun } from '@/sync/testing/seededRun';

/**
 * `SEED` plays the same steps again; `RUNS` searches for longer. CI always plays the same ones, so
 * that it judges the change and not the luck of the draw.
 */
const seed = Number(process.env.SEED ?? (process.env.CI ? 1 : Date.now() % 2 ** 31));
const numRuns = Number(process.env.RUNS ?? 50);
const timeLimit = numRuns * 800;

it('agrees with the service at rest, whatever was lost, repeated or killed', {
  timeout: timeLimit + 20_000,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
  await fc.assert(seededRun([indexScenario, conversationScenario]), {
    seed,
    numRuns,
    interruptAfterTimeLimit: timeLimit,
  });
});

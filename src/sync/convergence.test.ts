import fc from 'fast-check';
import { it } from 'vitest';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { roomScenario } from '@/sync/testing/roomScenario';
import { seed } from '@/sync/testing/seed';
import { seededRun } from '@/sync/testing/seededRun';

/** `RUNS` searches for longer. */
const numRuns = Number(process.env.RUNS ?? 50);
const timeLimit = numRuns * 800;

it('agrees with the service at rest, whatever was lost, repeated or killed', {
  timeout: timeLimit + 20_000,
}, async () => {
  process.stdout.write(`SEED=${seed}\n`);
  await fc.assert(seededRun([indexScenario, conversationScenario, roomScenario]), {
    seed,
    numRuns,
    interruptAfterTimeLimit: timeLimit,
  });
});

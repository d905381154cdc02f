import { it } from 'vitest';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { roomScenario } from '@/sync/testing/roomScenario';
import { seededRun } from '@/sync/testing/seededRun';

/** How many random runs the test makes. Set `RUNS` to search longer for a failure. */
const numRuns = Number(process.env.RUNS ?? 50);

it(
  'in the end has the same data as the service, whatever was lost, repeated or killed',
  {
    timeout: timeFor(numRuns),
  },
  () => checkRuns(seededRun([indexScenario, conversationScenario, roomScenario]), numRuns),
);

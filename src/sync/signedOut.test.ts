import { it } from 'vitest';
import { checkRuns, timeFor } from '@/sync/testing/checkRuns';
import { conversationScenario } from '@/sync/testing/conversationScenario';
import { indexScenario } from '@/sync/testing/indexScenario';
import { renewalScenario } from '@/sync/testing/renewalScenario';
import { roomScenario } from '@/sync/testing/roomScenario';
import { seededRun } from '@/sync/testing/seededRun';

/** How many random runs the test makes. Set `RUNS` to search longer for a failure. */
const numRuns = Number(process.env.RUNS ?? 20);

it(
  'a person who was signed out because a renewed token got lost finds everything again after the next sign-in',
  { timeout: timeFor(numRuns) },
  () =>
    checkRuns(
      seededRun([renewalScenario, indexScenario, conversationScenario, roomScenario]),
      numRuns,
    ),
);

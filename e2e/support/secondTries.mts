import { relative } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import type { Reporter, TestCase } from 'vitest/node';

/** A reason is cut after this many characters. */
const LONGEST_REASON = 600;

function lineFor(test: TestCase): string {
  const [first] = test.result().errors ?? [];
  // The message alone leaves out most of the compared values, which are in `diff`.
  const message = stripVTControlCharacters(`${first?.message} ${first?.diff ?? ''}`);
  const reason = message.replace(/\s+/g, ' ').slice(0, LONGEST_REASON);
  const place = first?.stacks?.find(({ file }) => !file.includes('/node_modules/'));
  const where = place ? ` (${relative('', place.file)}:${place.line})` : '';
  return `↻ ${test.module.relativeModuleId} > ${test.fullName}: ${reason}${where}`;
}

/** Lists each journey that passed only at the second attempt. `npm test` repeats these lines at its end. */
export const secondTries: Reporter = {
  onTestRunEnd(modules) {
    for (const module of modules)
      for (const test of module.children.allTests())
        if (test.diagnostic()?.flaky) console.log(lineFor(test));
  },
};

import { relative } from 'node:path';
import type { Reporter, TestCase } from 'vitest/node';

function lineFor(test: TestCase): string {
  const [first] = test.result().errors ?? [];
  const place = first?.stacks?.find(({ file }) => !file.includes('/node_modules/'));
  const where = place ? ` (${relative('', place.file)}:${place.line})` : '';
  return `↻ ${test.module.relativeModuleId} > ${test.fullName}: ${first?.message.replace(/\s+/g, ' ')}${where}`;
}

/** Names each journey that failed before it passed. `npm test` repeats these lines at its end. */
export const secondTries: Reporter = {
  onTestRunEnd(modules) {
    for (const module of modules)
      for (const test of module.children.allTests())
        if (test.diagnostic()?.flaky) console.log(lineFor(test));
  },
};

import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import unitTests from '../vitest.config.mts';

export default defineConfig({
  resolve: unitTests.resolve,
  test: {
    root: fileURLToPath(new URL('.', import.meta.url)),
    projects: [
      { extends: true, test: { name: 'all others', include: ['!(phone*).bench.ts'] } },
      {
        extends: true,
        test: {
          name: 'phones',
          include: ['phone*.bench.ts'],
          // The script engine of phones doesn't compile code while the app runs, so Node must not either.
          execArgv: ['--no-opt', '--no-maglev', '--no-sparkplug'],
        },
      },
    ],
    testTimeout: 300_000,
    hookTimeout: 60_000,
    // One measurement at a time, so that they don't disturb each other.
    fileParallelism: false,
    disableConsoleIntercept: true,
    reporters: ['dot'],
  },
});

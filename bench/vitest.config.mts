import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import unitTests from '../vitest.config.mts';

export default defineConfig({
  resolve: unitTests.resolve,
  test: {
    root: fileURLToPath(new URL('.', import.meta.url)),
    include: ['**/*.bench.ts'],
    testTimeout: 300_000,
    hookTimeout: 60_000,
    // One measurement at a time: they would disturb each other.
    fileParallelism: false,
    disableConsoleIntercept: true,
    reporters: ['dot'],
  },
});

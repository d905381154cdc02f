import type { EvaluatedModules } from 'vite/module-runner';
import { vi } from 'vitest';

declare const __vitest_worker__: { evaluatedModules: EvaluatedModules };

// This file runs before each test file. The test files of one worker share a process, because a process for
// each file would take twice the time. So everything that the previous file has replaced is restored here,
// and all modules are loaded anew.
vi.useRealTimers();
vi.restoreAllMocks();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.resetModules();

// `vi.resetModules` keeps the modules that the previous file has replaced with `vi.mock(path, factory)`. If this file
// mocks one of them with `{ spy: true }`, it would get the replacement of the previous file.
const { evaluatedModules } = __vitest_worker__;
for (const module of evaluatedModules.idToModuleMap.values()) {
  if (module.meta && 'mockedModule' in module.meta) evaluatedModules.invalidateModule(module);
}

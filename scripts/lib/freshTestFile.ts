import { vi } from 'vitest';

// This file runs before each test file. The test files of one worker share a process, because a process for
// each file would take twice the time. So everything that the previous file has replaced is restored here,
// and all modules are loaded anew.
vi.useRealTimers();
vi.restoreAllMocks();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.resetModules();

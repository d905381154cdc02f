import { vi } from 'vitest';

// The test files of one worker share a process, which takes half the time of a process for each file.
// Before every file, all replacements are undone, and all modules are loaded anew.
vi.useRealTimers();
vi.restoreAllMocks();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.resetModules();

import { vi } from 'vitest';

// The files of one worker share a process, which takes half the time of a process for each. Every file
// still loads the code anew, and finds nothing that an earlier one has replaced.
vi.useRealTimers();
vi.restoreAllMocks();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.resetModules();

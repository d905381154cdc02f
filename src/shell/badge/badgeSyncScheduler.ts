const DEFAULT_DELAY_MS = 150;

/**
 * Runs `task` once for several calls in quick succession, and never twice at a time. Calls during a run lead
 * to one more run, after the shortest of their delays.
 */
export function createBadgeSyncScheduler<Result>(task: () => Promise<Result>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<Result> | null = null;
  let rerun: { delayMs?: number } | null = null;

  function schedule(delayMs = DEFAULT_DELAY_MS): void {
    const wait = Math.max(0, delayMs);
    if (running) {
      rerun = { delayMs: Math.min(wait, rerun?.delayMs ?? wait) };
      return;
    }
    clearTimeout(timer);
    timer = setTimeout(() => runNow().catch(() => {}), wait);
  }

  function runNow(): Promise<Result> {
    clearTimeout(timer);
    if (running) {
      rerun ??= {};
      return running;
    }
    running = task().finally(() => {
      const next = rerun;
      running = null;
      rerun = null;
      if (next) schedule(next.delayMs ?? 0);
    });
    return running;
  }

  return { schedule, runNow };
}

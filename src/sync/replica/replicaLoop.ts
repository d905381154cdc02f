import { workerPool } from '@/model/async/workerPool';

export interface ReplicaLoopOptions<Work> {
  /** Does all the work that was requested since the previous pass began, the oldest first. */
  pass(requested: Work[]): Promise<void>;
  /** Called when a pass has failed. Requests that were made during the pass are still handled. */
  onFailure(error: unknown, requested: Work[]): void;
  /** Called when no work is left. Not called after `stop`. */
  onRest?(): void;
}

export interface ReplicaLoop<Work> {
  /** Adds the work to the next pass. Settles when no work is left; never fails. */
  request(work: Work): Promise<void>;
  /**
   * Requests the work after the delay. All delayed work shares one timer, which fires at the earliest time.
   */
  requestLater(delayMs: number, work: Work): void;
  /**
   * Runs the task for each item, two at a time, and starts none after `stop`. If a task fails, `onFailure` is
   * called, and the other tasks still run.
   */
  forEach<Item>(
    items: readonly Item[],
    task: (item: Item) => Promise<unknown>,
    onFailure?: (item: Item, error: unknown) => unknown,
  ): Promise<void>;
  /** Ends the loop for good. A running pass is not interrupted, but can check `stopped` between its steps. */
  stop(): void;
  readonly stopped: boolean;
}

const WORKERS = 2;

/**
 * Runs the passes of a replica one after the other.
 *
 *              request                 request: kept for the next pass
 *     resting ─────────▶ running ◀──┐
 *        ▲                │  └──────┘  pass ended, and there are new requests: another pass
 *        └────────────────┘
 *        pass ended, no new requests               (any) ── stop ──▶ stopped
 *
 * A pass must never wait for the promise of `request`, because that promise settles only after the pass.
 */
export function replicaLoop<Work = void>(options: ReplicaLoopOptions<Work>): ReplicaLoop<Work> {
  let stopped = false;
  let requested: Work[] = [];
  let running: Promise<void> | null = null;
  let later: { at: number; timer: ReturnType<typeof setTimeout>; work: Work[] } | null = null;

  async function run(): Promise<void> {
    while (requested.length > 0) {
      const work = requested;
      requested = [];
      try {
        await options.pass(work);
      } catch (error) {
        if (!stopped) options.onFailure(error, work);
      }
    }
    running = null;
    if (!stopped) options.onRest?.();
  }

  function requestAll(work: Work[]): Promise<void> {
    if (stopped) return Promise.resolve();
    requested.push(...work);
    // The pass begins a moment later, so that requests that are made together share it.
    running ??= Promise.resolve().then(run);
    return running;
  }

  return {
    request: (work) => requestAll([work]),

    requestLater(delayMs, added) {
      if (stopped) return;
      const at = performance.now() + delayMs;
      const work = later?.work ?? [];
      work.push(added);
      if (later && later.at <= at) return;
      clearTimeout(later?.timer);
      const timer = setTimeout(() => {
        later = null;
        void requestAll(work);
      }, delayMs);
      later = { at, timer, work };
    },

    async forEach(items, task, onFailure) {
      const inTurn = workerPool(WORKERS);
      await Promise.allSettled(
        items.map((item) =>
          inTurn(async () => {
            try {
              if (!stopped) await task(item);
            } catch (error) {
              if (!stopped) await onFailure?.(item, error);
            }
          }),
        ),
      );
    },

    stop() {
      stopped = true;
      requested = [];
      clearTimeout(later?.timer);
      later = null;
    },

    get stopped() {
      return stopped;
    },
  };
}

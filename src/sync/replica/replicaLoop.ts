import { workerPool } from '@/model/async/workerPool';

export interface ReplicaLoopOptions<Work> {
  /** Serves everything that was requested since the previous pass began, oldest first. */
  pass(requested: Work[]): Promise<void>;
  /** A pass failed. What was requested meanwhile is still served. */
  onFailure(error: unknown, requested: Work[]): void;
  /** The run has nothing left to do. Not called after `stop`. */
  onRest?(): void;
}

export interface ReplicaLoop<Work> {
  /** Notes the work and starts a run unless one is under way. Settles with that run; never fails. */
  request(work: Work): Promise<void>;
  /** Requests the work after the delay. All such work shares one timer, and the earliest time wins. */
  requestLater(delayMs: number, work: Work): void;
  /**
   * Works through the items in order, two at a time, and begins none after `stop`. The failure of
   * an item goes to `onFailure` and holds up no other.
   */
  forEach<Item>(
    items: readonly Item[],
    task: (item: Item) => Promise<unknown>,
    onFailure?: (item: Item, error: unknown) => unknown,
  ): Promise<void>;
  /** Ends the loop for good. A running pass goes on, but can check `stopped` between its steps. */
  stop(): void;
  readonly stopped: boolean;
}

const WORKERS = 2;

/**
 * Runs the passes of a replica one after the other.
 *
 *              request                 request: only noted
 *     resting ─────────▶ running ◀──┐
 *        ▲                │  └──────┘  pass ended, more was noted: another pass
 *        └────────────────┘
 *        pass ended, nothing noted                 (any) ── stop ──▶ stopped
 *
 * A pass must never wait for the promise of `request`, which settles only after the pass.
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
    // The run begins a moment later, so that requests made together share a pass.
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

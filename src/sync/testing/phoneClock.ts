interface Timer {
  due: number;
  /** When the timer fires, the clock shows at least this time. */
  endsAt: number;
  every?: number;
  run(): void;
  real?: ReturnType<typeof setTimeout>;
}

/**
 * Timers of at most this length also fire on a manual clock, and advance it. Most of them only let other work
 * run first.
 */
const YIELD_MS = 5;

/**
 * The time of a test phone. On a manual clock, timers fire only when the test calls `advance`. The time of
 * day can be changed without any effect on timers.
 */
export class PhoneClock {
  private readonly timers = new Map<number, Timer>();
  private lastId = 0;
  private skipped = 0;
  private putBackBy = 0;
  private slept = 0;
  private isWaking = false;

  constructor(private readonly isManual: boolean) {}

  /** The time that decides when timers fire. */
  get elapsed(): number {
    return this.skipped + (this.isManual ? 0 : Math.floor(performance.now()));
  }

  get untilNextTimer(): number {
    return Math.min(...[...this.timers.values()].map(({ due }) => due)) - this.elapsed;
  }

  start(run: () => void, ms = 0, every?: number): number {
    const id = ++this.lastId;
    const endsAt = this.elapsed + ms;
    this.timers.set(id, { due: ms <= YIELD_MS ? this.elapsed : endsAt, endsAt, run, every });
    this.arm(id);
    return id;
  }

  stop(id: number | undefined): void {
    clearTimeout(this.timers.get(id ?? 0)?.real);
    this.timers.delete(id ?? 0);
  }

  /**
   * The device sleeps. Its timers and `performance.now` stand still meanwhile, but the time of day goes on, also for
   * the service.
   */
  sleep(ms: number): void {
    this.slept += ms;
  }

  /** The `Date` header of an answer as the service would write it after the phone's sleep. */
  dateAfterSleep(header: string | null): string | null {
    return header && new Date(Date.parse(header) + this.slept).toUTCString();
  }

  stopAll(): void {
    for (const id of this.timers.keys()) this.stop(id);
  }

  advance(ms: number): void {
    this.skipped += ms;
    for (const id of this.timers.keys()) this.arm(id);
  }

  /** Sets the time of day back, as a user could do. This does not change the timers. */
  putBack(ms: number): void {
    this.putBackBy += ms;
  }

  /** Makes the time of day this much later than the right one, or earlier if `ms` is negative. */
  setAhead(ms: number): void {
    this.putBackBy = this.skipped - ms;
  }

  /** The client's timers and clocks. No timer starts any more when `isAlive` returns false. */
  globals(isAlive: () => boolean) {
    const now = () => Date.now() + this.skipped + this.slept - this.putBackBy;
    const stop = (id?: number) => this.stop(id);
    return {
      setTimeout: (run: () => void, ms?: number) => isAlive() && this.start(run, ms),
      setInterval: (run: () => void, ms: number) => isAlive() && this.start(run, ms, ms),
      clearTimeout: stop,
      clearInterval: stop,
      performance: { now: () => this.elapsed },
      Date: new Proxy(Date, {
        construct: (_, parts) => Reflect.construct(Date, parts.length > 0 ? parts : [now()]),
        get: (_, name) => (name === 'now' ? now : Reflect.get(Date, name)),
      }),
    };
  }

  private arm(id: number): void {
    const timer = this.timers.get(id);
    if (!timer) return;
    const left = Math.max(0, timer.due - this.elapsed);
    if (this.isManual) {
      if (left === 0) this.fireDue();
      return;
    }
    clearTimeout(timer.real);
    timer.real = setTimeout(() => this.fire(id), left);
  }

  /**
   * Fires all timers of a manual clock that are due, one right after the other. With a real timer for each of them, an
   * answer could arrive in between on a busy computer, and a test would have another result than on a fast one.
   */
  private fireDue(): void {
    if (this.isWaking) return;
    this.isWaking = true;
    setTimeout(() => {
      this.isWaking = false;
      for (const [id, { due }] of this.timers) {
        if (due <= this.elapsed) setImmediate(() => this.fire(id));
      }
    });
  }

  /** Does nothing if the timer was stopped. */
  private fire(id: number): void {
    const timer = this.timers.get(id);
    if (!timer) return;
    if (timer.every) {
      timer.due = this.elapsed + timer.every;
      this.arm(id);
    } else this.timers.delete(id);
    if (this.isManual && timer.endsAt > this.elapsed) this.advance(timer.endsAt - this.elapsed);
    timer.run();
  }
}

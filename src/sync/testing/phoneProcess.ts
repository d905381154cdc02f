const forever = () => new Promise<never>(() => {});

/**
 * One run of the app, until it is killed. A _step_ is a single use of the device or the network by the client.
 * After `kill` no step begins, and a running step never settles.
 */
export class PhoneProcess {
  isAlive = true;
  /** How many times a step has begun or ended. */
  steps = 0;
  /** The number of running steps. */
  busy = 0;
  /** The process dies when `steps` reaches this number. */
  diesAt = Number.POSITIVE_INFINITY;
  private readonly cleanUps: (() => void)[] = [];

  /** Counts the beginning or the end of a step. Returns false if the process is dead. */
  count(): boolean {
    if (++this.steps >= this.diesAt) this.kill();
    return this.isAlive;
  }

  async step<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    if (!this.count()) return forever();
    this.busy += 1;
    const [outcome] = await Promise.allSettled([(async () => work())()]);
    this.busy -= 1;
    if (!this.count()) return forever();
    if (outcome.status === 'rejected') throw outcome.reason;
    return outcome.value;
  }

  onEnd(cleanUp: () => void): void {
    this.cleanUps.push(cleanUp);
  }

  kill(): void {
    this.isAlive = false;
    for (const cleanUp of this.cleanUps.splice(0)) cleanUp();
  }
}

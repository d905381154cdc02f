const forever = () => new Promise<never>(() => {});

/**
 * One run of the app, from its launch to its sudden end. Each call of the client to its device or to the
 * network is a step. After the end no step begins, and a step that has begun never settles.
 */
export class PhoneProcess {
  isAlive = true;
  /** Steps so far, and those of them that are under way. */
  steps = 0;
  busy = 0;
  /** The number of the step before which the process dies. */
  diesAt = Number.POSITIVE_INFINITY;
  private readonly cleanUps: (() => void)[] = [];

  /** False once the process is dead. */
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

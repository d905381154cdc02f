import { backoff } from '@/model/async/backoff';

const RETRY = { baseMs: 5000, maxMs: 300_000 };

/** Repeats work that has failed: after 5 s, doubling to 300 s. */
export class RetryTimer {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly retry: () => void) {}

  get isWaiting(): boolean {
    return this.timer !== undefined;
  }

  /** Callers that have shared one failure get one retry. */
  schedule(): void {
    this.timer ??= setTimeout(
      () => {
        this.timer = undefined;
        this.retry();
      },
      backoff(this.failures++, RETRY),
    );
  }

  reset(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.failures = 0;
  }
}

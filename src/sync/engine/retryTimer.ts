import { backoff } from '@/model/async/backoff';

const RETRY = { baseMs: 5000, maxMs: 300_000 };

/** Repeats failed work after 5 s, then 10 s, 20 s and so on, up to every 300 s. */
export class RetryTimer {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly retry: () => void) {}

  get isWaiting(): boolean {
    return this.timer !== undefined;
  }

  /** Does nothing if a retry is already scheduled. */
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

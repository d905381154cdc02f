export interface BackoffOptions {
  /** The delay after the first failure. */
  baseMs: number;
  maxMs: number;
  /** 0.2 makes each delay up to 20 % shorter or longer, at random. A delay may then exceed `maxMs`. */
  jitter?: number;
  /** Returns a number as `Math.random` does. */
  random?: () => number;
}

/**
 * The milliseconds to wait before the next try. `failures` counts the earlier failures: with 0 the delay is
 * `baseMs`, and each further failure doubles it.
 */
export function backoff(failures: number, options: BackoffOptions): number {
  const { baseMs, maxMs, jitter = 0, random = Math.random } = options;
  const delay = Math.min(baseMs * 2 ** failures, maxMs);
  return Math.round(delay + jitter * delay * (2 * random() - 1));
}

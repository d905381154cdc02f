import { backoff } from '@/model/async/backoff';

/**
 * Sends the token at once, and again after growing pauses, since a request or its answer may get lost.
 * The returned function stops this.
 */
export function startPresentationAckRetry(
  token: string,
  send: (token: string) => void,
  initialDelayMs = 500,
  longestDelayMs = 5000,
): () => void {
  const baseMs = Math.max(100, initialDelayMs);
  const pauses = { baseMs, maxMs: Math.max(baseMs, longestDelayMs) };
  let timer: ReturnType<typeof setTimeout>;
  const attempt = (earlier: number) => {
    timer = setTimeout(() => attempt(earlier + 1), backoff(earlier, pauses));
    send(token);
  };
  attempt(0);
  return () => clearTimeout(timer);
}

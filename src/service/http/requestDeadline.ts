import { NoAnswerError } from '@/model/failure/noAnswer';

/**
 * The error of a request that took too long. It has the same name as the error of a cancelled request,
 * because callers treat both alike.
 */
export function requestTimeoutError(): Error {
  const error = new NoAnswerError('Request timeout');
  error.name = 'AbortError';
  return error;
}

/**
 * Runs a request with a time limit. Also cancels the request when the caller's signal is aborted. The
 * promise then rejects with the signal's reason, even on platforms where `fetch` rejects with another
 * error.
 */
export function withDeadline<T>(
  timeoutMs: number,
  callerSignal: AbortSignal | null | undefined,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const controller = new AbortController();
    const cancel = (reason: unknown) => {
      reject(reason);
      controller.abort(reason);
    };
    const cancelAsCaller = () => cancel(callerSignal?.reason ?? requestTimeoutError());
    if (callerSignal?.aborted) {
      cancelAsCaller();
      return;
    }

    callerSignal?.addEventListener('abort', cancelAsCaller);
    const timer =
      timeoutMs > 0 ? setTimeout(() => cancel(requestTimeoutError()), timeoutMs) : undefined;
    run(controller.signal)
      .then(resolve, reject)
      .finally(() => {
        clearTimeout(timer);
        callerSignal?.removeEventListener('abort', cancelAsCaller);
      });
  });
}

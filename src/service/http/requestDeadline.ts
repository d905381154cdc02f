/** Named like a cancelled request, because callers treat both alike. */
export function requestTimeoutError(): Error {
  const error = new Error('Request timeout');
  error.name = 'AbortError';
  return error;
}

/**
 * Runs a request until it is done, the time is up or the caller's signal fires. After the signal it fails
 * with the signal's own reason. Not every platform's `fetch` passes that on, so this function rejects
 * with it itself.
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

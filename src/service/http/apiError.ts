/**
 * Thrown if the service answers a request with a failure, or if the request is refused before it is sent.
 * The message is the body of the answer, usually `{"error":"<code>"}`.
 */
export class ApiError extends Error {
  override readonly name = 'ApiError';

  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

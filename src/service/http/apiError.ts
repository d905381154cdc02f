/**
 * A call that the service answered with a failure, or that was refused before it was sent.
 * The message is the answer's body as received, as a rule `{"error":"<code>"}`.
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

/**
 * The HTTP status of a failed service call. Accepts any object with a `status`, because `model/` cannot
 * import the class of the service's errors.
 */
export function apiErrorStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null || !('status' in error)) return undefined;
  return Number.isInteger(error.status) ? (error.status as number) : undefined;
}

const STATUS_BY_CODE = {
  AUTH_REQUIRED: 401,
  FORBIDDEN: 403,
  NOT_FOUND: 404,
  CONFLICT: 409,
  GONE: 410,
} as const;

/** Errors from the service have a `status`. On the desktop, errors have a `code` instead. */
export function failureStatus(error: unknown): number | undefined {
  const status = apiErrorStatus(error);
  if (status !== undefined || typeof error !== 'object' || error === null) return status;
  const code = 'code' in error ? String(error.code) : '';
  const knownStatus = Object.entries(STATUS_BY_CODE).find(([name]) => name === code)?.[1];
  return knownStatus ?? (/^HTTP_\d{3}$/.test(code) ? Number(code.slice(-3)) : undefined);
}

/**
 * Whether the service has answered with a failure. Otherwise there was no answer: the service may be
 * unreachable.
 */
export const hasAnswered = (error: unknown): boolean => failureStatus(error) !== undefined;

/** Whether a gateway has answered in place of the service, which is away or too slow, for instance during a restart. */
export const isServiceAway = (error: unknown): boolean =>
  [502, 503, 504].includes(failureStatus(error) ?? 0);

/**
 * Whether the service has refused the request. 408 (took too long) and 429 (too many requests) are no
 * refusal: the same request may succeed later.
 */
export function isDenied(error: unknown): boolean {
  const status = failureStatus(error) ?? 0;
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}

export const isRefusal = (error: unknown, code: keyof typeof STATUS_BY_CODE): boolean =>
  failureStatus(error) === STATUS_BY_CODE[code];

/**
 * For the `catch` of a deletion: "not found" counts as success. Another device may have deleted the record
 * first, or the answer to an earlier request was lost.
 */
export function unlessGone(error: unknown): void {
  if (!isRefusal(error, 'NOT_FOUND')) throw error;
}

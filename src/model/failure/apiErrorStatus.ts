/** The HTTP status that a failed service call carries, without knowing the class of the error. */
export function apiErrorStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null || !('status' in error)) return undefined;
  return Number.isInteger(error.status) ? (error.status as number) : undefined;
}

/** The service said no. That it asks to wait, or took too long, is no answer. */
export function isDenied(error: unknown): boolean {
  const status = apiErrorStatus(error) ?? 0;
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}

const STATUS_BY_CODE = { FORBIDDEN: 403, NOT_FOUND: 404 } as const;

/** Errors of the desktop surface carry a code where those of the service carry a status. */
export function isRefusal(error: unknown, code: keyof typeof STATUS_BY_CODE): boolean {
  if (apiErrorStatus(error) === STATUS_BY_CODE[code]) return true;
  return typeof error === 'object' && error !== null && 'code' in error && error.code === code;
}

/**
 * For a deletion: what is gone already is no failure. Another device may have been faster, or the
 * answer to an earlier request was lost.
 */
export function unlessGone(error: unknown): void {
  if (!isRefusal(error, 'NOT_FOUND')) throw error;
}

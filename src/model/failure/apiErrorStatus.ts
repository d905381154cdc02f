/** The HTTP status that a failed service call carries, without knowing the class of the error. */
export function apiErrorStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null || !('status' in error)) return undefined;
  return Number.isInteger(error.status) ? (error.status as number) : undefined;
}

const STATUS_BY_CODE = { AUTH_REQUIRED: 401, FORBIDDEN: 403, NOT_FOUND: 404, GONE: 410 } as const;

/** Errors of the desktop surface carry a code where those of the service carry a status. */
function statusOf(error: unknown): number | undefined {
  const status = apiErrorStatus(error);
  if (status !== undefined || typeof error !== 'object' || error === null) return status;
  const code = 'code' in error ? String(error.code) : '';
  const named = Object.entries(STATUS_BY_CODE).find(([name]) => name === code)?.[1];
  return named ?? (/^HTTP_\d{3}$/.test(code) ? Number(code.slice(-3)) : undefined);
}

/** The service has answered, so the way to it is open. */
export const hasAnswered = (error: unknown): boolean => statusOf(error) !== undefined;

/** The service said no. That it asks to wait, or took too long, is no answer. */
export function isDenied(error: unknown): boolean {
  const status = statusOf(error) ?? 0;
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}

export const isRefusal = (error: unknown, code: keyof typeof STATUS_BY_CODE): boolean =>
  statusOf(error) === STATUS_BY_CODE[code];

/**
 * For a deletion: what is gone already is no failure. Another device may have been faster, or the
 * answer to an earlier request was lost.
 */
export function unlessGone(error: unknown): void {
  if (!isRefusal(error, 'NOT_FOUND')) throw error;
}

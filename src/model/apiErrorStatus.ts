/** The HTTP status that a failed service call carries, without knowing the class of the error. */
export function apiErrorStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null || !('status' in error)) return undefined;
  return Number.isInteger(error.status) ? (error.status as number) : undefined;
}

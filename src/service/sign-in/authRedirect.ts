export const DEFAULT_AUTH_REDIRECT = '/(main)';

/** Where a sign-in may lead. No other site, no fragment, and no query but a room's invitation. */
const ALLOWED = [
  /^\/\(main\)(\/[\w-]{1,128})*$/,
  /^\/account-security$/,
  /^\/authorize\/[\w-]{8,128}$/,
  /^\/spaces\/[\w-]{1,191}(\?invite=[\w-]{32,256})?$/,
  /^\/machine-invites\/[\w-]{16,128}$/,
];

/**
 * Where to go after a sign-in: to the route's `redirect` parameter when it is allowed, else to
 * `fallback`.
 */
export function sanitizeAuthRedirect(redirect: unknown, fallback = DEFAULT_AUTH_REDIRECT): string {
  const value: unknown = Array.isArray(redirect) ? redirect[0] : redirect;
  if (typeof value !== 'string') return fallback;
  const path = value.trim();
  return ALLOWED.some((pattern) => pattern.test(path)) ? path : fallback;
}

export const DEFAULT_AUTH_REDIRECT = '/(main)';

/**
 * The pages that may open after a sign-in. Other sites, fragments and queries are not allowed, except for
 * the query of an invitation to a room.
 */
const ALLOWED = [
  /^\/\(main\)(\/[\w-]{1,128})*$/,
  /^\/account-security$/,
  /^\/authorize\/[\w-]{8,128}$/,
  /^\/spaces\/[\w-]{1,191}(\?invite=[\w-]{32,256})?$/,
  /^\/machine-invites\/[\w-]{16,128}$/,
];

/**
 * The page to open after a sign-in: the route's `redirect` parameter if it is allowed, otherwise
 * `fallback`.
 */
export function sanitizeAuthRedirect(redirect: unknown, fallback = DEFAULT_AUTH_REDIRECT): string {
  const value: unknown = Array.isArray(redirect) ? redirect[0] : redirect;
  if (typeof value !== 'string') return fallback;
  const path = value.trim();
  return ALLOWED.some((pattern) => pattern.test(path)) ? path : fallback;
}

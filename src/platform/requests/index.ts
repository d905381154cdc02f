/**
 * Keeps answers out of the browser's cache. Otherwise the messages in them would stay on the disk after a
 * sign-out.
 */
export const uncached: RequestInit = { cache: 'no-store' };

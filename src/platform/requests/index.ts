/**
 * Keeps answers out of the browser's cache. They contain people's messages, which would stay on the disk
 * after a sign-out.
 */
export const notKept: RequestInit = { cache: 'no-store' };

/**
 * A phone's `fetch` has no option that keeps answers out of the cache. Instead,
 * `plugins/withHttpClient.js` turns the cache off.
 */
export const uncached: RequestInit = {};

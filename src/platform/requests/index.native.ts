/**
 * A phone's `fetch` has no option for this. Instead, `plugins/withoutKeptAnswers.js` turns the phone's
 * cache off.
 */
export const uncached: RequestInit = {};

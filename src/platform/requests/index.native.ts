/** A phone's `fetch` has no such option. There, `plugins/withoutKeptAnswers.js` turns the cache off. */
export const notKept: RequestInit = {};

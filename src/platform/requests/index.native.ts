/** A phone's `fetch` has no such choice. `plugins/withoutKeptAnswers.js` makes it keep nothing. */
export const notKept: RequestInit = {};

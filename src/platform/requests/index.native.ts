/** A phone's `fetch` would only add a number to the address. */
export const notKept: RequestInit = {};

/**
 * The files that were sent from here since the start, by the service's ids: whoever has just sent a
 * picture sees it at once, and not only when it has come back from the storage.
 */
export const chosenFiles = new Map<string, string>();

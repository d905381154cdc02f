/**
 * The messages that were sent from the composer and wait for their files, by message id. `cancel` ends the
 * uploads.
 */
export const filesUnderWay = new Map<string, { cancel(): void }>();

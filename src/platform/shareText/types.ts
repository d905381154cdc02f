/** "copied": there is no share sheet, and the caller should say where the text has gone. */
export type ShareOutcome = 'shared' | 'cancelled' | 'copied';

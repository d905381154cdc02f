/** "copied" means that there was no share sheet. The caller should then say that the text was copied. */
export type ShareOutcome = 'shared' | 'cancelled' | 'copied';

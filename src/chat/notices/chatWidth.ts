/** On a wide screen, notices around the transcript are as wide as its text. */
export const chatWidth = { width: '100%', maxWidth: 860, alignSelf: 'center' } as const;

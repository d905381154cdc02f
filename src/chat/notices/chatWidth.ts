/** On a wide screen, what stands around the transcript keeps to the column of its text. */
export const chatWidth = { width: '100%', maxWidth: 860, alignSelf: 'center' } as const;

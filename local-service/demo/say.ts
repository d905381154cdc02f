/** Returns the text in the language of the demo. */
export type Say = (chinese: string, english: string) => string;

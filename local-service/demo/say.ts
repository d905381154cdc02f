/** Gives a text in the language that the demo account's person writes. */
export type Say = (chinese: string, english: string) => string;

const HALF_A_CHARACTER = /[\ud800-\udbff]$/;

/** At most so many units of a text. A character of two units is kept whole or left out. */
export const cutText = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(HALF_A_CHARACTER, '') : text;

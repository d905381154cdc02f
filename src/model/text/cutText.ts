const FIRST_HALF_OF_CHARACTER = /[\ud800-\udbff]$/;

/**
 * The beginning of a text, at most `length` UTF-16 units long. A character that takes two units, such as an
 * emoji, is never cut in half.
 */
export const cutText = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(FIRST_HALF_OF_CHARACTER, '') : text;

/**
 * Cuts a text into parts of at most `length` UTF-16 units: at the last line break that fits, else at the
 * last space, else between two characters. The line break or space is left out.
 */
export function splitText(text: string, length: number): string[] {
  if (text.length <= length) return [text];
  const gap = ['\n', ' '].map((mark) => text.lastIndexOf(mark, length)).find((at) => at > 0);
  const part = gap === undefined ? cutText(text, length) : text.slice(0, gap);
  return [part, ...splitText(text.slice(gap === undefined ? part.length : gap + 1), length)];
}

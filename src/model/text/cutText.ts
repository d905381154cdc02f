const FIRST_HALF_OF_CHARACTER = /[\ud800-\udbff]$/;

/**
 * The beginning of a text, at most `length` UTF-16 units long. A character that takes two units, such as an
 * emoji, is never cut in half.
 */
export const cutText = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(FIRST_HALF_OF_CHARACTER, '') : text;

/**
 * The whole text, in parts of at most `length` UTF-16 units. Each part ends at a line break if it has one, else
 * at a space if it has one.
 */
export function splitText(text: string, length: number): string[] {
  if (text.length <= length) return [text];
  const gap = ['\n', ' '].map((mark) => text.lastIndexOf(mark, length)).find((at) => at > 0);
  const part = gap === undefined ? cutText(text, length) : text.slice(0, gap);
  return [part, ...splitText(text.slice(gap === undefined ? part.length : gap + 1), length)];
}

/**
 * Removes the given characters from the end of a text. This is no regular expression such as `/[…]+$/`,
 * because that can take seconds if the text contains a long row of these characters.
 */
export function trimEndOf(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

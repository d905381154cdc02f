/**
 * Removes the given characters from the end of a text. A regular expression such as `/[…]+$/` can take
 * seconds if the text contains a long row of these characters, because it starts again at each of them.
 */
export function trimEndOf(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

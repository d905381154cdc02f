/**
 * Cuts the given characters off the end of a text. A regular expression such as `/[…]+$/` would also
 * start at each of these characters inside the text, which takes seconds when many of them stand in a
 * row.
 */
export function trimEndOf(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

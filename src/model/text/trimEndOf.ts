/**
 * Cuts the given characters off the end of a text. An expression such as `/[…]+$/` also reads every
 * run of them further in, once from each of its characters, which takes seconds for a long run.
 */
export function trimEndOf(text: string, characters: string): string {
  let end = text.length;
  while (end > 0 && characters.includes(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

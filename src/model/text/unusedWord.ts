let word = '';

/**
 * Returns a word that a text does not contain, for placeholders in that text. The word is random, so that
 * nobody can write a text that imitates a placeholder. As long as no text contains the word, all calls return
 * the same one, so that regular expressions with this word are compiled only once.
 */
export function unusedWord(text: string): string {
  while (text.includes(word)) word = Math.random().toString(36).slice(2);
  return word;
}

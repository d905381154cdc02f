let word = '';

/**
 * A word that a text does not contain, for placeholders in that text. The word is random, so that nobody
 * can write a text that contains it once some characters are removed. It is kept for the next texts, so
 * that the engine compiles the regular expressions made with it only once.
 */
export function unusedWord(text: string): string {
  while (text.includes(word)) word = Math.random().toString(36).slice(2);
  return word;
}

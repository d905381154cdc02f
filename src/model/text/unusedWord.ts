let word = '';

/**
 * A word that a text does not hold, to mark what stands in the text for something else. It is drawn by
 * lot: nobody can write a text that comes to hold the word once some of its signs are gone. Most texts
 * get the same one, and so the engine compiles the expressions that are made with it only once.
 */
export function unusedWord(text: string): string {
  while (text.includes(word)) word = Math.random().toString(36).slice(2);
  return word;
}

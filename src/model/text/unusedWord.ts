/**
 * A word that a text does not hold, to mark what stands in the text for something else. It is drawn by
 * lot: nobody can write a text that comes to hold the word once some of its signs are gone.
 */
export function unusedWord(text: string): string {
  let word = '';
  while (text.includes(word)) word = Math.random().toString(36).slice(2);
  return word;
}

/** How wide a text is, counted in letters. A Chinese character is as wide as two. */
export const textColumns = (text: string): number =>
  [...text].reduce((width, character) => width + (character > '\u2e7f' ? 2 : 1), 0);

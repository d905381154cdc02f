// The widths and font sizes are in the units of the card's drawing.
const LINE_WIDTH = 248;
const [SMALLEST_FONT, LARGEST_FONT] = [10, 18];

/** The text's width in hundredths of a Chinese character. Whole numbers keep the sum exact. */
const widthOf = (text: string): number =>
  [...text].reduce((sum, character) => sum + (character <= '\u00ff' ? 58 : 100), 0);

/** The font size with which the title fills the line. */
const fittingSize = (title: string): number => (LINE_WIDTH * 100) / widthOf(title);

/**
 * Chooses the font size with which the card's title fits into one line. The name is only shortened
 * if the title is too long even in the smallest size.
 */
export function fitInviteQrTitle(name: string, format: (displayName: string) => string) {
  const fits = (displayName: string) => fittingSize(format(displayName)) >= SMALLEST_FONT;
  let displayName = name.trim();
  if (!fits(displayName)) {
    let prefix = '';
    for (const character of displayName) {
      if (!fits(`${prefix}${character}…`)) break;
      prefix += character;
    }
    displayName = `${prefix}…`;
  }
  const title = format(displayName);
  const fontSize = Math.max(SMALLEST_FONT, Math.min(LARGEST_FONT, Math.floor(fittingSize(title))));
  return { displayName, title, fontSize };
}

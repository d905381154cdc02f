const LINE = 248;
const [SMALLEST, LARGEST] = [10, 18];

/** In hundredths of an ideograph, so that sums are exact. */
const widthOf = (text: string): number =>
  [...text].reduce((sum, character) => sum + (character <= '\u00ff' ? 58 : 100), 0);

const sizeOf = (title: string): number => (LINE * 100) / widthOf(title);

/** The card's title on one line: as large as fits, and only below the smallest size cut short. */
export function fitInviteQrTitle(name: string, format: (displayName: string) => string) {
  const fits = (displayName: string) => sizeOf(format(displayName)) >= SMALLEST;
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
  const fontSize = Math.max(SMALLEST, Math.min(LARGEST, Math.floor(sizeOf(title))));
  return { displayName, title, fontSize };
}

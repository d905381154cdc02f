/**
 * The characters of a text. An emoji may consist of several, which must stay together. Phones have no
 * `Intl.Segmenter`, so a name that is cut there may show a part of such an emoji.
 */
const lettersOf = (text: string): string[] =>
  'Segmenter' in Intl
    ? Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment)
    : [...text];

/** The longest form of a name that fits: all of it, or its two ends with an ellipsis between them. */
export function cutMiddle(name: string, fits: (text: string) => boolean): string {
  if (fits(name)) return name;
  const letters = lettersOf(name);
  const keep = (count: number) => {
    const start = letters.slice(0, Math.ceil(count / 2)).join('');
    const end = letters.slice(letters.length - Math.floor(count / 2)).join('');
    return `${start.trimEnd()}…${end.trimStart()}`;
  };
  let kept = 0;
  let tooMany = letters.length;
  while (tooMany - kept > 1) {
    const count = (kept + tooMany) >> 1;
    if (fits(keep(count))) kept = count;
    else tooMany = count;
  }
  return keep(kept);
}

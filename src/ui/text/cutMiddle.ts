/** The longest form of a name that fits: all of it, or its two ends with an ellipsis between them. */
export function cutMiddle(name: string, fits: (text: string) => boolean): string {
  if (fits(name)) return name;
  // An emoji may consist of several characters, which must stay together.
  const letters = Array.from(new Intl.Segmenter().segment(name), ({ segment }) => segment);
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

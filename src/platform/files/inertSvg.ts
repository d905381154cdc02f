/**
 * A blob address has the app's origin: an SVG opened from it in a tab would run its scripts with
 * the person's tokens in reach. Inside another SVG of its size it is only ever a picture.
 */
export function inertSvg(source: string): Blob {
  const root = /<svg\b[^<>]*>/.exec(source)?.[0] ?? '';
  const measure = (name: string) =>
    new RegExp(`\\s${name}\\s*=\\s*["']([\\w\\s.,%+-]+)["']`).exec(root)?.[1]?.trim();
  const [, , boxWidth, boxHeight] = measure('viewBox')?.split(/[\s,]+/) ?? [];
  const size = Object.entries({
    width: measure('width'),
    height: measure('height'),
    viewBox: boxHeight && `0 0 ${boxWidth} ${boxHeight}`,
  }).flatMap(([name, value]) => (value ? `${name}="${value}"` : []));
  const href = `data:image/svg+xml,${encodeURIComponent(source)}`;
  const picture = `<image width="100%" height="100%" href="${href}"/>`;
  return new Blob([`<svg xmlns="http://www.w3.org/2000/svg" ${size.join(' ')}>${picture}</svg>`], {
    type: 'image/svg+xml',
  });
}

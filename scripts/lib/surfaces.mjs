export const surfaces = ['phone', 'desktop', 'browser'];

/** The surface that is named after the command, or else the phone. */
export function surfaceNamed(word = 'phone') {
  if (surfaces.includes(word)) return word;
  throw new Error(`There is no surface "${word}". Take one of: ${surfaces.join(', ')}.`);
}

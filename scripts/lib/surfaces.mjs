export const surfaces = ['phone', 'desktop', 'browser'];

/** Returns the surface with this name. If a command was called without a name, the surface is the phone. */
export function surfaceNamed(word = 'phone') {
  if (surfaces.includes(word)) return word;
  throw new Error(`There is no surface "${word}". Take one of: ${surfaces.join(', ')}.`);
}

/**
 * The pattern contains pauses and vibrations in turn, in milliseconds. A browser's pattern can't begin with
 * a pause.
 */
export function vibrate([, ...fromFirstBuzz]: number[]): void {
  globalThis.navigator?.vibrate?.(fromFirstBuzz);
}

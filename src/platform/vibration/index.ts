/**
 * The pattern contains pauses and vibrations in turn, in milliseconds. A browser's pattern can't begin with
 * a pause, so the first pause is left out.
 */
export function vibrate([, ...fromFirstBuzz]: number[]): void {
  globalThis.navigator?.vibrate?.(fromFirstBuzz);
}

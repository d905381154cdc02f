/** Pauses and buzzes in turn, in milliseconds. A browser cannot begin with a pause. */
export function vibrate([, ...fromFirstBuzz]: number[]): void {
  globalThis.navigator?.vibrate?.(fromFirstBuzz);
}

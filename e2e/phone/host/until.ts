import { setTimeout as pause } from 'node:timers/promises';

/** Only a failed test reaches this limit. It is high, because everything takes longer on a busy computer. */
const LIMIT_MS = 30_000;

export type Truthy<T> = Exclude<T, false | 0 | '' | null | undefined>;

/** Waits until the condition is true, and returns its value. */
export async function until<T>(
  condition: () => T | Promise<T>,
  what: string | (() => string) = `${condition}`,
): Promise<Truthy<T>> {
  const end = Date.now() + LIMIT_MS;
  for (;;) {
    const value = await condition();
    if (value) return value as Truthy<T>;
    if (Date.now() > end) {
      throw new Error(
        `Not within ${LIMIT_MS / 1000} s: ${typeof what === 'string' ? what : what()}`,
      );
    }
    await pause(20);
  }
}

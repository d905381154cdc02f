import { isRecord } from '@/model/value/isRecord';

/** Equality of JSON-like values, field by field; a field that is undefined counts as absent. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((item, index) => deepEqual(item, b[index]));
  }
  if (!isRecord(a) || !isRecord(b)) return false;
  return [...new Set([...Object.keys(a), ...Object.keys(b)])].every((key) =>
    deepEqual(a[key], b[key]),
  );
}

/** Gives `held` when `next` is equal, so that nothing is drawn again. */
export const orHeld = <Value>(held: Value, next: Value): Value =>
  deepEqual(held, next) ? held : next;

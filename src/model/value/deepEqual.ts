import { isRecord } from '@/model/value/isRecord';

/** Compares two JSON values field by field. A field that is undefined counts as absent. */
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

/** Returns `held` if `next` is equal to it. Components that get the same object again don't redraw. */
export const keptIfEqual = <Value>(held: Value, next: Value): Value =>
  deepEqual(held, next) ? held : next;

export type WindowStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * The browser's storage, for values that are needed before the first render. Null if the browser has no
 * such storage or refuses access to it. If the storage is full or locked, its functions throw errors.
 */
export function windowStorage(kind: 'local' | 'session'): WindowStorage | null {
  if (typeof window === 'undefined') return null;
  try {
    return (kind === 'local' ? window.localStorage : window.sessionStorage) ?? null;
  } catch {
    return null;
  }
}

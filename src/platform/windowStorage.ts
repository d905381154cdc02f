export type WindowStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * The browser's storage, for values that are needed before the first render. Null if the browser has no
 * such storage or refuses access to it. A full or locked storage still throws errors.
 */
export function windowStorage(kind: 'local' | 'session'): WindowStorage | null {
  if (typeof window === 'undefined') return null;
  try {
    return (kind === 'local' ? window.localStorage : window.sessionStorage) ?? null;
  } catch {
    return null;
  }
}

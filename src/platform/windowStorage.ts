export type WindowStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * The browser's storage, for values that are needed before the first render. Null if there is none or the
 * browser refuses access. Each call may still throw an error, for example when the storage is full.
 */
export function windowStorage(kind: 'local' | 'session'): WindowStorage | null {
  if (typeof window === 'undefined') return null;
  try {
    return (kind === 'local' ? window.localStorage : window.sessionStorage) ?? null;
  } catch {
    return null;
  }
}

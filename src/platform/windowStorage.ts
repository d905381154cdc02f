export type WindowStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/**
 * A browser window's own storage, for what has to be known before the first drawing. Null where
 * there is none or the browser refuses it; a full or locked one still throws at any call.
 */
export function windowStorage(kind: 'local' | 'session'): WindowStorage | null {
  if (typeof window === 'undefined') return null;
  try {
    return (kind === 'local' ? window.localStorage : window.sessionStorage) ?? null;
  } catch {
    return null;
  }
}

/**
 * Thrown by a call that comes after its owner has ended, for example after a sign-out. This is expected, so
 * callers do not log this error.
 */
export class OwnerEndedError extends Error {
  override readonly name = 'OwnerEndedError';
}

/**
 * Wraps a store for an owner that can end, such as a signed-in account. While `isCurrent` returns true,
 * calls reach the store. After that, they reject with `refusal`. So a late answer cannot write into a store
 * that was wiped or belongs to another account. All methods of the store must be asynchronous.
 */
export function boundTo<Store extends object>(
  store: Store,
  isCurrent: () => boolean,
  refusal = 'sync lifecycle expired',
): Store {
  return new Proxy(store, {
    get(target, name) {
      const entry: unknown = Reflect.get(target, name);
      if (typeof entry !== 'function') return entry;
      return (...args: unknown[]) =>
        isCurrent() ? entry.apply(target, args) : Promise.reject(new OwnerEndedError(refusal));
    },
  });
}

/**
 * Refuses a call that came after its owner had ended, for example after a sign-out. Nothing has failed,
 * so it is not logged.
 */
export class OwnerEndedError extends Error {
  override readonly name = 'OwnerEndedError';
}

/**
 * Gives a view of a store for an owner that can end, such as a signed-in account. While `isCurrent` is
 * true, calls reach the store. After that they reject with `refusal`, so that a late answer cannot write
 * into a store that was wiped or belongs to another account. Only for stores whose operations are
 * asynchronous.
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

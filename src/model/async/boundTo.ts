/** The answer to work that its owner has outlived. It is an end, and no failure. */
export class OwnerEndedError extends Error {
  override readonly name = 'OwnerEndedError';
}

/**
 * A view of a store for an owner that can end. While `isCurrent` holds, calls go through; after
 * that they reject with `refusal` and the store is not touched, so a late answer cannot write into
 * what was wiped or has passed to another account. For stores whose operations are asynchronous.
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

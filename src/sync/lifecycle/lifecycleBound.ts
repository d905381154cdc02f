type Operation = (...args: unknown[]) => unknown;

function guard<Target extends object>(
  target: Target,
  isCurrent: () => boolean,
  instead: () => unknown,
): Target {
  return new Proxy(target, {
    get(_, name) {
      const member = Reflect.get(target, name);
      if (typeof member !== 'function') return member;
      return (...args: unknown[]) =>
        isCurrent() ? (member as Operation).apply(target, args) : instead();
    },
  });
}

export const lifecycleExpired = (): Promise<never> =>
  Promise.reject(new Error('sync lifecycle expired'));

/** A view of a store whose operations fail, and touch nothing, once its lifecycle has ended. */
export const createLifecycleBoundIndexStore = <Store extends object>(
  store: Store,
  isCurrent: () => boolean,
): Store => guard(store, isCurrent, lifecycleExpired);

/** A view of handlers that hear nothing once their lifecycle has ended. */
export const createLifecycleBoundNotifier = <Handlers extends object>(
  handlers: Handlers,
  isCurrent: () => boolean,
): Handlers => guard(handlers, isCurrent, () => {});

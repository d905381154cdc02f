/** Handlers that hear nothing once their lifecycle has ended. */
export const boundNotifier = <Handlers extends object>(
  handlers: Handlers,
  isCurrent: () => boolean,
): Handlers =>
  new Proxy(handlers, {
    get: (_, name) => (isCurrent() ? Reflect.get(handlers, name) : () => {}),
  });

export interface EventBus<Event> {
  /** Calls the listeners before it returns, in the order in which they subscribed. */
  publish: (event: Event) => void;
  /** Returns the function that removes the listener. A listener that is added twice is called once. */
  subscribe: (listener: (event: Event) => void) => () => void;
}

/** For events. If a listener throws, the error is logged and the other listeners are still called. */
export function createEventBus<Event>(name: string): EventBus<Event> {
  return busWith((listeners, event) => {
    for (const listener of listeners) {
      try {
        listener(event);
      } catch (error) {
        console.error(`[${name}] a listener failed`, error);
      }
    }
  });
}

/**
 * For a store that reports its changes. If a listener throws, `publish` throws that error, and the
 * listeners after it are not called. `publish` calls exactly the listeners that were subscribed when it
 * began, even if one of them adds or removes others.
 */
export function createListeners<Event = void>(): EventBus<Event> {
  return busWith((listeners, event) => {
    for (const listener of [...listeners]) listener(event);
  });
}

function busWith<Event>(
  callAll: (listeners: Set<(event: Event) => void>, event: Event) => void,
): EventBus<Event> {
  const listeners = new Set<(event: Event) => void>();
  return {
    publish: (event) => callAll(listeners, event),
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

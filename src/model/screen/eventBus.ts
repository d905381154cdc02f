export interface EventBus<Event> {
  /** Calls the listeners at once, in the order in which they subscribed. */
  publish: (event: Event) => void;
  /** Returns the function that removes the listener. A listener added twice is held once. */
  subscribe: (listener: (event: Event) => void) => () => void;
}

/** A bus for events. A listener that throws is reported, and the others are called all the same. */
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
 * A bus for the changes of a state. Calls exactly the listeners that are subscribed when the publishing
 * begins, even if one of them adds or removes others. A listener that throws ends the publishing with its
 * error.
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

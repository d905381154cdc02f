export interface EventBus<Event> {
  publish: (event: Event) => void;
  /** Returns the function that removes the listener. A listener added twice is held once. */
  subscribe: (listener: (event: Event) => void) => () => void;
}

/**
 * Calls its listeners synchronously, in the order in which they were added. One that throws is
 * reported and keeps the event from nobody.
 */
export function createEventBus<Event>(name: string): EventBus<Event> {
  const listeners = new Set<(event: Event) => void>();
  return {
    publish(event) {
      for (const listener of listeners) {
        try {
          listener(event);
        } catch (error) {
          console.error(`[${name}] a listener failed`, error);
        }
      }
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

type Listener = (reason: string) => void;

const listeners = new Set<Listener>();

/**
 * Calls back when a call starts, which ends a dictation. Returns the function that removes the
 * listener.
 */
export function subscribeVoiceInputInterruption(listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** Calls exactly the listeners of this moment, also if some are added or removed meanwhile. */
export function notifyVoiceInputInterruption(reason: string): void {
  for (const listener of [...listeners]) listener(reason);
}

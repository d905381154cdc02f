type Listener = (reason: string) => void;

const listeners = new Set<Listener>();

/** How a call that starts ends a dictation. Gives the function that removes the listener. */
export function subscribeVoiceInputInterruption(listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** Tells exactly those who listen now, whoever comes or goes meanwhile. */
export function notifyVoiceInputInterruption(reason: string): void {
  for (const listener of [...listeners]) listener(reason);
}

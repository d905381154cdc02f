/** The dictations whose microphone is open. */
const listening = new Set<object>();

/** To be called when a dictation opens the microphone. Call the returned function when it is closed. */
export function beginListening(): () => void {
  const dictation = {};
  listening.add(dictation);
  return () => void listening.delete(dictation);
}

/** While this is true, the person speaks to a composer, and a call must not hear them. */
export const isDictationListening = (): boolean => listening.size > 0;

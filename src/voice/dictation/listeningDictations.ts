import { keepScreenOn } from '@/platform/keepScreenOn';

/** The dictations whose microphone is open. */
const listening = new Set<object>();

/** While this is true, the person speaks to a composer, and a call must not hear them. */
export const isDictationListening = (): boolean => listening.size > 0;

/**
 * To be called before a dictation opens the microphone. Call the returned function when it is closed. Meanwhile the
 * screen stays on, because the dictation ends when the phone is locked.
 */
export function beginListening(): () => void {
  const dictation = {};
  listening.add(dictation);
  keepScreenOn(true);
  return () => {
    listening.delete(dictation);
    keepScreenOn(isDictationListening());
  };
}

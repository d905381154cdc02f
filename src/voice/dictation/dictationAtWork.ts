import { isDictating } from './transcriptRules';
import type { VoiceDraft } from './voiceDraftState';

/**
 * Settles when the dictation is over and its words are in the composer; undefined when none is at work.
 * Until then no message may come back into the field.
 */
export function dictationAtWork(
  voice: Pick<VoiceDraft, 'getState' | 'subscribe'>,
): Promise<void> | undefined {
  const isAtWork = () => isDictating(voice.getState().phase);
  if (!isAtWork()) return undefined;
  return new Promise((settle) => {
    const unsubscribe = voice.subscribe(() => {
      if (isAtWork()) return;
      unsubscribe();
      settle();
    });
  });
}

import { isDictating } from './transcriptRules';
import type { VoiceDraft } from './voiceDraftState';

/**
 * Resolves when the running dictation is over and its words are in the composer. Returns undefined if no
 * dictation is running. A message that was refused waits for this before it returns to the composer.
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

import { useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

/** The microphone button only turns red; this says why, once for each failure. */
export function useDictationFailure(voice: VoiceDraft, tell: (message: string) => void): void {
  const latestTell = useLatest(tell);
  useEffect(() => {
    function tellFailure(): void {
      const { phase, error } = voice.getState();
      if (phase === 'error') latestTell()(describeDictationError(error));
    }
    // The dictation may have failed after the conversation was closed the last time.
    tellFailure();
    return voice.subscribe(tellFailure);
  }, [voice, latestTell]);
}

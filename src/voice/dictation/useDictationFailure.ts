import { useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

/** The microphone button only turns red; this says why, once for each failure. */
export function useDictationFailure(voice: VoiceDraft, tell: (message: string) => void): void {
  const latestTell = useLatest(tell);
  useEffect(
    () =>
      voice.subscribe(() => {
        const state = voice.getState();
        if (state.phase === 'error') latestTell()(describeDictationError(state.error));
      }),
    [voice, latestTell],
  );
}

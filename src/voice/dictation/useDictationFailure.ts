import { useEffect } from 'react';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

/** Shows a message once for each failed dictation. The microphone button itself only turns red. */
export function useDictationFailure(voice: VoiceDraft, show: (message: string) => void): void {
  const latestShow = useLatest(show);
  useEffect(() => {
    function showFailure(): void {
      const { phase, error } = voice.getState();
      if (phase === 'error') latestShow()(describeDictationError(error));
    }
    // Shows a failure that has happened since the conversation was last closed.
    showFailure();
    return voice.subscribe(showFailure);
  }, [voice, latestShow]);
}

import { useEffect } from 'react';
import { endAll } from '@/model/screen/whenever';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

/**
 * Shows a message once for each failed dictation, as soon as the person looks at the app. The microphone button itself
 * only turns red.
 */
export function useDictationFailure(voice: VoiceDraft, show: (message: string) => void): void {
  const latestShow = useLatest(show);
  useEffect(() => {
    let isTold = false;
    function showFailure(): void {
      const { phase, error } = voice.getState();
      if (phase !== 'error') isTold = false;
      if (phase !== 'error' || isTold || getAppActivity() === 'background') return;
      isTold = true;
      latestShow()(describeDictationError(error));
    }
    // Shows a failure that has happened since the conversation was last closed.
    showFailure();
    return endAll(voice.subscribe(showFailure), subscribeAppActivity(showFailure));
  }, [voice, latestShow]);
}

import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { endAll } from '@/model/screen/whenever';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

/**
 * Closes the microphone when the level meter is out of sight: when its screen closes, when another screen
 * covers that screen, and while `isShown` is false because something else hides the meter.
 *
 * `tellFailure` is called once for each failed dictation, as soon as the person sees the composer. Leave it out if the
 * composer itself shows the reason.
 */
export function useDictationInSight(
  voice: VoiceDraft,
  isShown: boolean,
  tellFailure: (message: string) => void = () => {},
): void {
  const latestTell = useLatest(tellFailure);
  useFocusEffect(voice.focus);
  useFocusEffect(
    useCallback(() => {
      if (!isShown) return;
      function look(): void {
        const failure = getAppActivity() !== 'background' && voice.takeFailure();
        if (failure) latestTell()(describeDictationError(failure));
      }
      look();
      return endAll(voice.subscribe(look), subscribeAppActivity(look), voice.leave);
    }, [voice, isShown, latestTell]),
  );
}

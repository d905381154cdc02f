import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { endAll } from '@/model/screen/whenever';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { useLatest } from '@/ui/useLatest';
import { describeDictationError } from './describeDictationError';
import type { VoiceDraft } from './voiceDraftState';

interface Sight {
  /** False while another conversation is shown in the same screen. */
  isOpen: boolean;
  /** Whether the level meter can be seen. A sheet of the open conversation may hide the meter too. */
  isShown: boolean;
}

/**
 * Closes the microphone when the level meter is out of sight, also because its screen closes or another screen covers it.
 *
 * `tellFailure` is called once for each failed dictation, as soon as the person sees the composer. Leave it out if the
 * composer itself shows the reason.
 */
export function useDictationInSight(
  voice: VoiceDraft,
  { isOpen, isShown }: Sight,
  tellFailure: (message: string) => void = () => {},
): void {
  const latestTell = useLatest(tellFailure);
  useFocusEffect(useCallback(() => (isOpen ? voice.focus() : undefined), [voice, isOpen]));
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

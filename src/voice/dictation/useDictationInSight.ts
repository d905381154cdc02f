import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import type { VoiceDraft } from './voiceDraftState';

/**
 * Closes the microphone when the level meter is out of sight: when its screen closes, when another screen
 * covers that screen, and while `isShown` is false because something else hides the meter.
 */
export function useDictationInSight(voice: VoiceDraft, isShown: boolean): void {
  useFocusEffect(
    useCallback(() => {
      if (!isShown) voice.leave();
      return voice.leave;
    }, [voice, isShown]),
  );
}

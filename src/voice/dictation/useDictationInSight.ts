import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import type { VoiceDraft } from './voiceDraftState';

/**
 * For a screen with a level meter. The microphone closes when the screen closes, when another screen
 * covers it, and when `isShown` is false because something else hides the meter.
 */
export function useDictationInSight(voice: VoiceDraft, isShown: boolean): void {
  useFocusEffect(
    useCallback(() => {
      if (!isShown) voice.leave();
      return voice.leave;
    }, [voice, isShown]),
  );
}

import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import type { VoiceDraft } from './voiceDraftState';

/**
 * For whoever draws the level meter: the microphone closes when they go, when another screen covers
 * theirs, and when `isShown` says that something of their own screen does.
 */
export function useDictationInSight(voice: VoiceDraft, isShown: boolean): void {
  useFocusEffect(
    useCallback(() => {
      if (!isShown) voice.leave();
      return voice.leave;
    }, [voice, isShown]),
  );
}

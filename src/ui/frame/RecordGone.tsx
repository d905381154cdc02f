import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { createStore } from 'zustand/vanilla';

/**
 * `isShown` is true while the screen in front belongs to a record that no longer exists. The desktop
 * doesn't open such a screen again at its next start.
 */
export const recordGone = createStore(() => ({ isShown: false }));

/** A screen renders this when the record in its address no longer exists. */
export function RecordGone(): null {
  useFocusEffect(
    useCallback(() => {
      recordGone.setState({ isShown: true });
      return () => recordGone.setState({ isShown: false });
    }, []),
  );
  return null;
}

import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { createStore } from 'zustand/vanilla';

/**
 * `isOpen` is true while the visible screen shows something that no longer exists. The desktop doesn't
 * reopen such a screen at its next start.
 */
export const gonePlace = createStore(() => ({ isOpen: false }));

/** A screen renders this when the record in its address no longer exists. */
export function GonePlace(): null {
  useFocusEffect(
    useCallback(() => {
      gonePlace.setState({ isOpen: true });
      return () => gonePlace.setState({ isOpen: false });
    }, []),
  );
  return null;
}

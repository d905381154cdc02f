import { useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { createStore } from 'zustand/vanilla';

/** Whether the screen in front stands for something that is gone: no start leads there again. */
export const gonePlace = createStore(() => ({ isOpen: false }));

/** Drawn by a screen for as long as what its address names no longer exists. */
export function GonePlace(): null {
  useFocusEffect(
    useCallback(() => {
      gonePlace.setState({ isOpen: true });
      return () => gonePlace.setState({ isOpen: false });
    }, []),
  );
  return null;
}

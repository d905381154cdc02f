import { useEffect, useState } from 'react';
import { Keyboard } from 'react-native';

export const COMPOSER_BOTTOM_GAP = 8;

/** The space below a composer. The keyboard covers the system's bar, which then needs no space. */
export function useComposerBottomInset(safeAreaBottom: number): number {
  const [keyboardShown, setKeyboardShown] = useState(() => Keyboard.isVisible());
  useEffect(() => {
    const shown = Keyboard.addListener('keyboardDidShow', () => setKeyboardShown(true));
    const hidden = Keyboard.addListener('keyboardDidHide', () => setKeyboardShown(false));
    return () => {
      shown.remove();
      hidden.remove();
    };
  }, []);
  return (!keyboardShown && safeAreaBottom) || COMPOSER_BOTTOM_GAP;
}

import type { PressableStateCallbackType, ViewStyle } from 'react-native';

/** Beside the press a browser reports the pointer and the focus. */
type BrowserPressableState = PressableStateCallbackType & { hovered?: boolean; focused?: boolean };

export const focusRing = (state: BrowserPressableState, color: string): ViewStyle =>
  state.focused
    ? { outlineColor: color, outlineStyle: 'solid', outlineWidth: 2 }
    : { outlineWidth: 0 };

/** Only for a focus that came by the keyboard: the browser draws the ring then, and no other time. */
export const keyboardRing = (color: string): ViewStyle => ({
  outlineColor: color,
  outlineWidth: 1,
});

export const isLit = ({ pressed, hovered, focused }: BrowserPressableState): boolean =>
  !!(pressed || hovered || focused);

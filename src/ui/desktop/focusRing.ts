import type { PressableStateCallbackType, ViewStyle } from 'react-native';

/** In a browser, the state also contains the pointer (`hovered`) and the focus. */
type BrowserPressableState = PressableStateCallbackType & { hovered?: boolean; focused?: boolean };

export const focusRing = (state: BrowserPressableState, color: string): ViewStyle =>
  state.focused
    ? { outlineColor: color, outlineStyle: 'solid', outlineWidth: 2 }
    : { outlineWidth: 0 };

/** The browser draws this ring only when the focus was set with the keyboard. */
export const keyboardRing = (color: string): ViewStyle => ({
  outlineColor: color,
  outlineWidth: 1,
});

export const isLit = ({ pressed, hovered, focused }: BrowserPressableState): boolean =>
  !!(pressed || hovered || focused);

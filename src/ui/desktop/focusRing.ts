import type { PressableStateCallbackType, ViewStyle } from 'react-native';

/** In a browser, the state also contains the pointer (`hovered`) and the focus. */
type BrowserPressableState = PressableStateCallbackType & { hovered?: boolean; focused?: boolean };

/** A ring that is drawn whenever the control has the focus, also after a click. */
export const focusRing = (state: BrowserPressableState, color: string): ViewStyle =>
  state.focused
    ? { outlineColor: color, outlineStyle: 'solid', outlineWidth: 2 }
    : { outlineWidth: 0 };

/** A ring that the browser draws only if the focus was set with the keyboard. */
export const keyboardRing = (color: string): ViewStyle => ({
  outlineColor: color,
  outlineWidth: 1,
});

export const isLit = ({ pressed, hovered, focused }: BrowserPressableState): boolean =>
  !!(pressed || hovered || focused);

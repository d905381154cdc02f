import type { PressableStateCallbackType, ViewStyle } from 'react-native';

/** Beside the press a browser reports the pointer and the focus. */
type BrowserPressableState = PressableStateCallbackType & { hovered?: boolean; focused?: boolean };

export const focusRing = (state: BrowserPressableState, color: string): ViewStyle =>
  state.focused
    ? { outlineColor: color, outlineStyle: 'solid', outlineWidth: 2 }
    : { outlineWidth: 0 };

export const isLit = ({ pressed, hovered, focused }: BrowserPressableState): boolean =>
  !!(pressed || hovered || focused);

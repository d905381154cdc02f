import { AccessibilityInfo, type HostInstance } from 'react-native';

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

export const leadScreenReaderTo = focusForScreenReader;

/** A phone knows no pressed button, and reads out a selected one in the same way. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-selected': isPressed });

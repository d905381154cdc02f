import { AccessibilityInfo, type HostInstance } from 'react-native';

export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true });
}

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

export const leadScreenReaderTo = focusForScreenReader;

/** A phone has no "pressed" state. It reads out "selected" in the same way. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-selected': isPressed });

/** Does nothing: a phone would read out the name instead of the part's content. */
export const partName = (_name: string | undefined) => ({});

export const labelOnPhone = (label: string | undefined) => ({ accessibilityLabel: label });

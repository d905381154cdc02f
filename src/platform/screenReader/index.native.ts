import { AccessibilityInfo, type HostInstance } from 'react-native';

export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true });
}

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

export const leadScreenReaderTo = focusForScreenReader;

/** A phone has no "pressed" state, so a button that is on counts as selected. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-selected': isPressed });

/** Does nothing, because a phone would read out the name instead of the part's content. */
export const partName = (_name: string | undefined) => ({});

export const labelOnPhone = (label: string | undefined) => ({ accessibilityLabel: label });

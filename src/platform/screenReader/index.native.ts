import { AccessibilityInfo, type HostInstance } from 'react-native';

/** Has the screen reader say something once it has ended its sentence. It stays where it is. */
export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true });
}

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

export const leadScreenReaderTo = focusForScreenReader;

/** A phone knows no pressed button, and reads out a selected one in the same way. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-selected': isPressed });

/** A phone would read the name of a part in place of all that stands in it. */
export const partName = (_name: string | undefined) => ({});

/** What an element says of itself here, where parts have no names. */
export const labelOnPhone = (label: string | undefined) => ({ accessibilityLabel: label });

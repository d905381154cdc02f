import { AccessibilityInfo, type HostInstance } from 'react-native';

/** Has the screen reader say something after its current sentence, without moving it. */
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

/** Names an element here, where the part around the element has no name. */
export const labelOnPhone = (label: string | undefined) => ({ accessibilityLabel: label });

import { AccessibilityInfo, type HostInstance } from 'react-native';

/** Makes the screen reader say a text after its current sentence, without moving to another place. */
export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true });
}

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

export const leadScreenReaderTo = focusForScreenReader;

/** A phone has no state for a pressed button. It reads out a selected button in the same way. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-selected': isPressed });

/** Does nothing: a phone would read out the name instead of the part's content. */
export const partName = (_name: string | undefined) => ({});

/** Names an element on a phone, because `partName` gives the part around it no name there. */
export const labelOnPhone = (label: string | undefined) => ({ accessibilityLabel: label });

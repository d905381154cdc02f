import { AccessibilityInfo, type HostInstance } from 'react-native';
import { os } from '@/platform/os';

export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true });
}

const SETTLES_MS = 500;
const justAnnounced = new Set<string>();

/**
 * Announces a text that has appeared in a live region, unless the returned function is called within `settlesMs`. So a
 * list of files that fail almost at the same time is announced once. Only iPhones need this, because they ignore live
 * regions.
 */
export function announceLiveText(
  text: string,
  onAnnounced: () => void,
  settlesMs = SETTLES_MS,
): () => void {
  if (os !== 'ios') return () => {};
  const settling = setTimeout(() => {
    onAnnounced();
    // Two screens may show the same text at the same time.
    if (justAnnounced.has(text)) return;
    justAnnounced.add(text);
    setTimeout(() => justAnnounced.delete(text), SETTLES_MS);
    announce(text);
  }, settlesMs);
  return () => clearTimeout(settling);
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

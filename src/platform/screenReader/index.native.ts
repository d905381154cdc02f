import { AccessibilityInfo, type HostInstance } from 'react-native';

export function focusForScreenReader(view: object | null): void {
  if (view) AccessibilityInfo.sendAccessibilityEvent(view as HostInstance, 'focus');
}

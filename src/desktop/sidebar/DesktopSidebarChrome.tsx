import { View } from 'react-native';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';

export const isMacDesktopChrome = (userAgent = globalThis.navigator?.userAgent ?? ''): boolean =>
  /macintosh|mac os x/i.test(userAgent);

/** Keeps clear of the buttons that macOS lays over the window's corner. */
export function DesktopSidebarChrome() {
  if (!isMacDesktopChrome()) return null;
  return (
    <View
      style={{ height: desktopControlMetrics.headerHeight, zIndex: 20 }}
      testID="desktop-sidebar-chrome"
    />
  );
}

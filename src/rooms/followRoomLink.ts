import { router } from 'expo-router';
import { surface } from '@/platform/surface';
import { getOfficialRoomLinkNavigationTarget } from './roomNavigation';

/** Opens a pressed link inside the app if it names a room. False: the link is the caller's. */
export function followRoomLink(url: string): boolean {
  // A browser shows one room, and has no other screen for them.
  if (surface === 'browser') return false;
  const phone = { platform: 'android', desktopControlSurface: false } as const;
  const target = getOfficialRoomLinkNavigationTarget({ url, ...phone });
  if (target) router.navigate(target);
  return target !== null;
}

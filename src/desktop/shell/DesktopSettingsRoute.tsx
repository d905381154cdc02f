import { type Href, useRouter } from 'expo-router';
import { DesktopVersionRow } from '@/desktop/update/DesktopVersionRow';
import { getDesktopSettingsReturnLocation } from '@/desktop/window/place/settingsReturn';
import { getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { ProfileScreen } from '@/settings/ProfileScreen';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';

/** The settings take the whole window; the way out leads to where they were opened. */
export function DesktopSettingsRoute() {
  const router = useRouter();
  return (
    <ProfileScreen
      leading={
        <HeaderBackButton
          onPress={() => router.dismissTo(getDesktopSettingsReturnLocation() as Href)}
          testID="desktop-settings-back"
        />
      }
      version={getDesktopControlBridge()?.updates && <DesktopVersionRow />}
    />
  );
}

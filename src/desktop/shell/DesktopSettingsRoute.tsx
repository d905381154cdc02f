import { type Href, useRouter } from 'expo-router';
import { DesktopVersionRow } from '@/desktop/update/DesktopVersionRow';
import { getDesktopSettingsReturnLocation } from '@/desktop/window/place/settingsReturn';
import { getDesktopControlBridge } from '@/platform/desktopHost/bridge';
import { ProfileScreen } from '@/settings/ProfileScreen';
import { HeaderBackButton } from '@/ui/frame/HeaderBackButton';
import { useEscapeKey } from '@/ui/modal/useModalFocus';

/** The settings fill the window. The back button and Escape return to the previous page. */
export function DesktopSettingsRoute() {
  const router = useRouter();
  const goBack = () => router.dismissTo(getDesktopSettingsReturnLocation() as Href);
  useEscapeKey(true, goBack);
  return (
    <ProfileScreen
      leading={<HeaderBackButton onPress={goBack} testID="desktop-settings-back" />}
      version={getDesktopControlBridge()?.updates && <DesktopVersionRow />}
    />
  );
}

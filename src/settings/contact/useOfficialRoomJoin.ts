import { useNavigation, useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useModel } from '@/ui/useModel';
import { createOfficialRoomJoin, type OfficialRoomRoute } from './officialRoomJoin';

/** The join as a screen offers it. `onLeave` runs before the room or its invitation is opened. */
export function useOfficialRoomJoin(onLeave?: () => void) {
  const { t } = useTranslation();
  const router = useRouter();
  const navigation = useNavigation();
  function open(route: OfficialRoomRoute) {
    onLeave?.();
    // Somebody who has gone on to another screen is not pulled away from it.
    if (navigation.isFocused()) router.navigate(route);
  }
  const [{ joining, notice }, { join, clearNotice }] = useModel(
    (inputs: () => typeof open) => createOfficialRoomJoin((route) => inputs()(route)),
    [],
    { inputs: open },
  );
  return { joining, error: notice ? t(notice) : '', join, clearError: clearNotice };
}

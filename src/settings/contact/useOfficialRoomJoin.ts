import { useNavigation, useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useModel } from '@/ui/useModel';
import { createOfficialRoomJoin, type OfficialRoomRoute } from './officialRoomJoin';

interface Dialog {
  isOpen: boolean;
  close(): void;
}

/** The join as a screen offers it, or a dialog over the screen. */
export function useOfficialRoomJoin(dialog?: Dialog) {
  const { t } = useTranslation();
  const router = useRouter();
  const navigation = useNavigation();
  function open(route: OfficialRoomRoute) {
    // Somebody who has closed the dialog, or gone on to another screen, is not pulled into the room.
    const isWaiting = navigation.isFocused() && dialog?.isOpen !== false;
    dialog?.close();
    if (isWaiting) router.navigate(route);
  }
  const [{ joining, notice }, { join, clearNotice }] = useModel(
    (inputs: () => typeof open) => createOfficialRoomJoin((route) => inputs()(route)),
    [],
    { inputs: open },
  );
  return { joining, error: notice ? t(notice) : '', join, clearError: clearNotice };
}

import { useNavigation, useRouter } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { useModel } from '@/ui/useModel';
import { createOfficialRoomJoin, type OfficialRoomRoute } from './officialRoomJoin';

interface Dialog {
  isOpen: boolean;
  close(): void;
}

/** Joins the support room from a screen, or from a dialog above the screen. */
export function useOfficialRoomJoin(dialog?: Dialog) {
  const { t } = useTranslation();
  const router = useRouter();
  const navigation = useNavigation();
  function open(route: OfficialRoomRoute) {
    // The room is not opened if the person has closed the dialog or opened another screen meanwhile.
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

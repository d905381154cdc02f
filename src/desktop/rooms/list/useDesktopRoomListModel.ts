import { useAccountId } from '@/agents/agentPorts';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { useModel } from '@/ui/useModel';
import { createDesktopRoomList } from './desktopRoomList';

export function useDesktopRoomListModel() {
  const accountId = useAccountId();
  const [state, { retry, togglePin, removeRoom }] = useModel(
    () =>
      createDesktopRoomList({
        accountId,
        isSignedIn: whileSameAccount(),
        read: () => desktopRoomDataPort.readList(accountId),
        reconcile: async () => desktopAccountActions.reconcile(),
        updatePreference: desktopRoomDataPort.updatePreference,
        deleteRoomRecord: desktopRoomDataPort.deleteRoomRecord,
        showFailure: (failure) => alert(i18n.t(failure)),
      }),
    [accountId],
  );
  return { ...state, accountId, retry, togglePin, removeRoom };
}

export type DesktopRoomList = ReturnType<typeof useDesktopRoomListModel>;

import { useAccountId } from '@/agents/agentPorts';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopRoomDataPort } from '@/desktop/rooms/desktopRoomDataPort';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import type { RoomPreviewResolver } from '@/rooms/findRoomPreview';
import { resolveRoomMessagePreview } from '@/rooms/roomPreview';
import { whileSameAccount } from '@/service/whileSameAccount';
import { useModel } from '@/ui/useModel';
import { createDesktopRoomList } from './desktopRoomList';

const PREVIEW_PAGE = 50;

/** Finds the message that stands for a room among those that the host holds. */
export const resolveDesktopRoomListPreview: RoomPreviewResolver = (accountId, roomId, latest) =>
  resolveRoomMessagePreview(latest, (before) =>
    desktopRoomDataPort.readMessages(accountId, roomId, { before, limit: PREVIEW_PAGE }),
  );

/** The account's rooms for a list of them. */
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
        tell: (failure) => alert(i18n.t(failure)),
      }),
    [accountId],
  );
  return { ...state, accountId, retry, togglePin, removeRoom };
}

export type DesktopRoomList = ReturnType<typeof useDesktopRoomListModel>;

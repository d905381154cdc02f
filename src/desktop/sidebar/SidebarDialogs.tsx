import { type Ref, type RefObject, useCallback, useImperativeHandle, useState } from 'react';
import type { View } from 'react-native';
import { RenameSessionModal } from '@/chat/header/RenameSessionModal';
import type { SessionRename } from '@/chat/header/sessionRename';
import { useSessionRename } from '@/chat/header/useSessionRename';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { roomWorkspaceHref } from '@/rooms/roomNavigation';
import { type SidebarRoomDialog, SidebarRoomDialogs } from './rows/SidebarRoomDialogs';

export interface SidebarDialogsHandle {
  renameSession: SessionRename['open'];
  showRoomDialog(dialog: SidebarRoomDialog): void;
}

interface Props {
  ref: Ref<SidebarDialogsHandle>;
  addRoomButton: RefObject<View | null>;
}

/**
 * The dialogs that the sidebar opens. They are mounted beside the sidebar, because a window that becomes
 * narrow removes the sidebar, but must not close a dialog with typed text. Use the account's id as the `key`.
 */
export function SidebarDialogs({ ref, addRoomButton }: Props) {
  const router = useDesktopNavigationRouter();
  const openRoom = useCallback(
    (roomId: string) => router.navigate(roomWorkspaceHref(roomId)),
    [router],
  );
  const rename = useSessionRename();
  const [roomDialog, setRoomDialog] = useState<SidebarRoomDialog | null>(null);
  useImperativeHandle(ref, () => ({ renameSession: rename.open, showRoomDialog: setRoomDialog }), [
    rename,
  ]);
  return (
    <>
      <RenameSessionModal rename={rename} />
      <SidebarRoomDialogs
        openRoom={openRoom}
        addRoomButton={addRoomButton}
        dialog={roomDialog}
        setDialog={setRoomDialog}
        onRefresh={() => void desktopAccountActions.reconcile().catch(() => {})}
      />
    </>
  );
}

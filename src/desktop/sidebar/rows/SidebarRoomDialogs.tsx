import type { RefObject } from 'react';
import type { View } from 'react-native';
import { DesktopRoomEntryMenu } from '@/desktop/rooms/entry/DesktopRoomEntryMenu';
import { DesktopRoomEntryModal } from '@/desktop/rooms/entry/DesktopRoomEntryModal';
import type { RoomEntryStart } from '@/desktop/rooms/entry/roomEntry';
import { DesktopRoomDetailsDialog } from '@/desktop/rooms/management/DesktopRoomDetailsDialog';
import { DesktopRoomRename } from '@/desktop/rooms/management/useDesktopRoomRename';
import type { RoomSummary } from '@/model/room/room';

export type SidebarRoomDialog =
  { kind: 'menu' | RoomEntryStart } | { kind: 'details' | 'rename'; room: RoomSummary };

interface Props {
  dialog: SidebarRoomDialog | null;
  setDialog(dialog: SidebarRoomDialog | null): void;
  addRoomButton: RefObject<View | null>;
  openRoom(roomId: string): void;
  onRefresh(): void;
}

/**
 * The menu and dialogs of the room list. They are mounted outside of the rows, because the list may reuse a
 * row for another room while a dialog is open.
 */
export function SidebarRoomDialogs({ dialog, setDialog, addRoomButton, ...props }: Props) {
  const close = () => setDialog(null);
  if (!dialog) return null;
  switch (dialog.kind) {
    case 'menu':
      return (
        <DesktopRoomEntryMenu
          triggerRef={addRoomButton}
          onClose={close}
          onChoose={(kind) => setDialog({ kind })}
        />
      );
    case 'details':
      return <DesktopRoomDetailsDialog roomId={dialog.room.id} onClose={close} />;
    case 'rename':
      return (
        <DesktopRoomRename roomId={dialog.room.id} currentName={dialog.room.name} onClose={close} />
      );
    default:
      return (
        <DesktopRoomEntryModal
          initialStage={dialog.kind}
          returnFocusRef={addRoomButton}
          onClose={close}
          onOpenRoom={props.openRoom}
          onRefresh={props.onRefresh}
        />
      );
  }
}

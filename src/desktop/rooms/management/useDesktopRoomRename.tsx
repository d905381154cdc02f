import { type ReactNode, type RefObject, useState } from 'react';
import { failureKeyOf } from '@/model/failure/unconfirmedChange';
import {
  createRoomRename,
  type RenameFailure,
  tellRenameFailure,
} from '@/rooms/settings/roomRename';
import { useModel } from '@/ui/useModel';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import { DesktopRoomRenameDialog } from './dialogs/DesktopRoomRenameDialog';

interface Props {
  roomId: string;
  currentName: string;
  /**
   * Saves the name. Returns the text to show if that failed, or null. By default, the name is sent to the host.
   * The caller has to show a failure itself if the dialog is closed by then.
   */
  save?(name: string): Promise<RenameFailure | null>;
  returnFocusRef?: RefObject<object | null>;
  onClose(): void;
}

const renameAtHost = (roomId: string) => (name: string) =>
  failureKeyOf(desktopRoomManagementClient.updateRoom(roomId, { name }), 'spaces_rename_failed');

/**
 * A dialog that renames a room. It is open as long as this component is mounted. The new name is shown when
 * the host reports it.
 */
export function DesktopRoomRename({ roomId, currentName, returnFocusRef, ...props }: Props) {
  const { save = renameAtHost(roomId), onClose } = props;
  const tellFailure = props.save ? undefined : tellRenameFailure;
  const [shownName] = useState(currentName);
  const [{ text, saving, failure }, rename] = useModel(
    (inputs) => createRoomRename(shownName, inputs),
    [shownName],
    { inputs: { save, tellFailure, onClose } },
  );
  return (
    <DesktopRoomRenameDialog
      value={text}
      isChanged={text !== shownName}
      busy={saving}
      failure={failure}
      returnFocusRef={returnFocusRef}
      onChange={rename.type}
      onCancel={rename.cancel}
      onConfirm={rename.confirm}
    />
  );
}

export function useDesktopRoomRename(
  roomId: string,
  currentName: string,
  returnFocusRef?: RefObject<object | null>,
): { open(): void; dialog: ReactNode } {
  const [isOpen, setIsOpen] = useState(false);
  return {
    open: () => setIsOpen(true),
    dialog: isOpen && (
      <DesktopRoomRename
        roomId={roomId}
        currentName={currentName}
        returnFocusRef={returnFocusRef}
        onClose={() => setIsOpen(false)}
      />
    ),
  };
}

import { type ReactNode, type RefObject, useState } from 'react';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import { DesktopRoomRenameDialog } from './dialogs/DesktopRoomRenameDialog';

interface Renaming {
  value: string;
  busy: boolean;
  failed: boolean;
}

/** A dialog that gives a room another name. The name shows once the host reports it. */
export function useDesktopRoomRename(
  roomId: string,
  currentName: string,
  returnFocusRef?: RefObject<object | null>,
): { open(): void; dialog: ReactNode } {
  const [renaming, setRenaming] = useState<Renaming | null>(null);

  async function save({ value }: Renaming): Promise<void> {
    setRenaming({ value, busy: true, failed: false });
    const isSaved = await desktopRoomManagementClient
      .updateRoom(roomId, { name: value.trim() })
      .then(
        () => true,
        () => false,
      );
    setRenaming(isSaved ? null : { value, busy: false, failed: true });
  }

  return {
    open: () => setRenaming({ value: currentName, busy: false, failed: false }),
    dialog: renaming && (
      <DesktopRoomRenameDialog
        {...renaming}
        returnFocusRef={returnFocusRef}
        onChange={(value) => setRenaming({ ...renaming, value })}
        onCancel={() => setRenaming(null)}
        onConfirm={() => void save(renaming)}
      />
    ),
  };
}

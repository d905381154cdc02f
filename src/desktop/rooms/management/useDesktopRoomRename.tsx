import { type ReactNode, type RefObject, useState } from 'react';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { isRoomChanged } from '@/rooms/settings/isRoomChanged';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import { DesktopRoomRenameDialog } from './dialogs/DesktopRoomRenameDialog';

interface Props {
  roomId: string;
  currentName: string;
  returnFocusRef?: RefObject<object | null>;
  onClose(): void;
}

async function renameRoom(roomId: string, name: string): Promise<void> {
  const { updateRoom, getRoom } = desktopRoomManagementClient;
  await updateRoom(roomId, { name }).catch(async (error) => {
    if (isDenied(error) || !isRoomChanged((await getRoom(roomId)).room, { name })) throw error;
  });
}

/** Gives a room another name, which shows once the host reports it. Open for as long as mounted. */
export function DesktopRoomRename({ roomId, currentName, returnFocusRef, onClose }: Props) {
  const [value, setValue] = useState(currentName);
  const [status, setStatus] = useState<'typing' | 'busy' | 'failed'>('typing');
  const save = () => {
    setStatus('busy');
    renameRoom(roomId, value.trim()).then(onClose, () => setStatus('failed'));
  };
  return (
    <DesktopRoomRenameDialog
      value={value}
      busy={status === 'busy'}
      failed={status === 'failed'}
      returnFocusRef={returnFocusRef}
      onChange={setValue}
      onCancel={onClose}
      onConfirm={save}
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
        {...{ roomId, currentName, returnFocusRef }}
        onClose={() => setIsOpen(false)}
      />
    ),
  };
}

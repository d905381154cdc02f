import { type ReactNode, type RefObject, useState } from 'react';
import { desktopRoomManagementClient } from './desktopRoomManagementClient';
import { DesktopRoomRenameDialog } from './dialogs/DesktopRoomRenameDialog';

interface Props {
  roomId: string;
  currentName: string;
  returnFocusRef?: RefObject<object | null>;
  onClose(): void;
}

/** Gives a room another name, which shows once the host reports it. Open for as long as mounted. */
export function DesktopRoomRename({ roomId, currentName, returnFocusRef, onClose }: Props) {
  const [value, setValue] = useState(currentName);
  const [status, setStatus] = useState<'typing' | 'busy' | 'failed'>('typing');
  const save = () => {
    setStatus('busy');
    desktopRoomManagementClient
      .updateRoom(roomId, { name: value.trim() })
      .then(onClose, () => setStatus('failed'));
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

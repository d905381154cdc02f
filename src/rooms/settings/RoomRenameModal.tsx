import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { useModel } from '@/ui/useModel';
import { createRoomRename, type RenameFailure, tellRenameFailure } from './roomRename';

interface Props {
  name: string;
  /** Returns the text to show if the name was not saved, or null. */
  save(name: string): Promise<RenameFailure | null>;
  onClose(): void;
}

/** The dialog that renames a room. It is open while mounted. */
export function RoomRenameModal({ name, save, onClose }: Props) {
  const { t } = useTranslation();
  // The name when the dialog opened. If another device changes the name meanwhile, the typed text
  // stays.
  const [shownName] = useState(name);
  const [{ text, saving, failure }, rename] = useModel(
    (inputs) => createRoomRename(shownName, inputs),
    [shownName],
    { inputs: { save, tellFailure: tellRenameFailure, onClose } },
  );
  return (
    <FieldDialog
      visible
      title={t('spaces_settings_name')}
      value={text}
      onChangeText={rename.type}
      field={{
        maxLength: LONGEST_ROOM_NAME,
        error: failure && t(failure),
      }}
      confirmLabel={t('confirm')}
      busyLabel={t('rename_saving')}
      busy={saving}
      locksWhileBusy
      confirmDisabled={!text.trim()}
      onConfirm={rename.confirm}
      onCancel={rename.cancel}
      testID="room-rename"
    />
  );
}

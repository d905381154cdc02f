import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { useModel } from '@/ui/useModel';
import { createRoomRename } from './roomRename';

interface Props {
  name: string;
  /** Resolves to whether the name was saved. */
  save(name: string): Promise<boolean>;
  onClose(): void;
}

/** The dialog that renames a room. It is open while mounted. */
export function RoomRenameModal({ name, save, onClose }: Props) {
  const { t } = useTranslation();
  // The name when the dialog opened. If another device changes the name meanwhile, the typed text
  // stays.
  const [shownName] = useState(name);
  const [{ text, saving, failed }, rename] = useModel(
    (inputs) => createRoomRename(shownName, inputs),
    [shownName],
    { inputs: { save, onClose } },
  );
  return (
    <FieldDialog
      visible
      title={t('spaces_settings_name')}
      value={text}
      onChangeText={rename.type}
      field={{
        maxLength: LONGEST_ROOM_NAME,
        error: failed ? t('spaces_rename_failed') : undefined,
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

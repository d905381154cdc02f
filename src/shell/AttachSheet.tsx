import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import type { PickedFile } from '@/model/message/attachment';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { type PickerFile, pickDocuments, pickImages } from '@/platform/pickers';
import { Icon, type IconName } from '@/ui/Icon';
import { BottomSheet, type BottomSheetHandle } from '@/ui/modal/BottomSheet';
import { themedStyles } from '@/ui/theme/themedStyles';

const documentFile = ({ uri, name, mimeType, size }: PickerFile): PickedFile => ({
  uri,
  name: name ?? '',
  mimeType: mimeType || 'application/octet-stream',
  size: size ?? 0,
});

const imageFile = ({ uri, name, mimeType, size }: PickerFile): PickedFile => ({
  uri,
  name: name || `image_${Date.now()}.jpg`,
  mimeType: mimeType || 'image/jpeg',
  size: size ?? 0,
});

/**
 * Picks files for the screen that has called `openAttach`. No screen does: conversations and rooms pick files from
 * the menus of their composers (`chat/composer/ChatPlusMenu.tsx`, `rooms/composer/RoomComposer.tsx`).
 */
export function AttachSheet() {
  const styles = useStyles();
  const { t } = useTranslation();
  const isOpen = useSheetsStore((state) => state.attachOpen);
  const closeAttach = useSheetsStore((state) => state.closeAttach);
  const sheet = useRef<BottomSheetHandle>(null);

  const pick = async (read: () => Promise<PickedFile[]>) => {
    // The callback is read first, because the store deletes it when the sheet closes.
    const { onAttachFilesPicked } = useSheetsStore.getState();
    const files = await read().catch(() => []);
    if (files.length) sheet.current?.close(() => onAttachFilesPicked?.(files));
  };

  return (
    <BottomSheet ref={sheet} isOpen={isOpen} onClose={closeAttach} title={t('attach_file')}>
      <View style={styles.row}>
        <Choice
          icon="document-outline"
          label={t('pick_file')}
          testID="attach-document"
          onPress={() => pick(async () => (await pickDocuments()).map(documentFile))}
        />
        <Choice
          icon="image-outline"
          label={t('session_preview_image')}
          testID="attach-image"
          onPress={() => pick(async () => (await pickImages({ quality: 0.85 })).map(imageFile))}
        />
      </View>
    </BottomSheet>
  );
}

interface ChoiceProps {
  icon: IconName;
  label: string;
  testID: string;
  onPress: () => void;
}

function Choice({ icon, label, testID, onPress }: ChoiceProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      testID={testID}
      onPress={onPress}
      style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
    >
      <Icon name={icon} size={32} />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { flexDirection: 'row', gap: 12, paddingTop: 16 },
  choice: {
    flex: 1,
    height: 112,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  pressed: { backgroundColor: colors.surfaceHover },
}));

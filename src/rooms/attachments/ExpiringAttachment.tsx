import { type ReactNode, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { RoomMessageAttachment } from '@/model/room/room';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { followMinutes } from '@/ui/time/minutes';
import { roomAttachmentExpiryKind } from './attachmentRules';

interface Props {
  attachment: RoomMessageAttachment;
  children: ReactNode;
}

/** Draws its children until the attachment has expired, and after that a note in their place. */
export function ExpiringAttachment({ attachment, children }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  // The file may expire while it is shown. And right after the app's start, only the device's clock is known, which may
  // be wrong.
  const kind = useSyncExternalStore(followMinutes, () => roomAttachmentExpiryKind(attachment));
  if (!kind) return children;
  return (
    <View style={styles.card} testID="room-attachment-expired">
      <Icon
        name={kind === 'image' ? 'image-outline' : 'document-outline'}
        size={20}
        tone="tertiary"
      />
      <Text step="secondary" tone="muted" style={styles.text}>
        {t(`spaces_${kind}_expired`)}
      </Text>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  card: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    borderRadius: 12,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderColor: colors.groupedSeparator,
  },
  text: { flexShrink: 1 },
}));

import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { RoomMessageAttachment as Attachment } from '@/model/room/room';
import { roomAttachmentExpiryKind } from '@/rooms/roomMemberRules';
import { Icon } from '@/ui/Icon';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { followMinutes } from '@/ui/time/minutes';
import type { OpenedAttachment } from './RoomAttachmentViewer';
import { RoomDownloadCard } from './RoomDownloadCard';
import { RoomInlineImage } from './RoomInlineImage';
import { roomImageGallery } from './roomImageGallery';

interface Props {
  roomId: string;
  attachment: Attachment;
  /** All attachments of the same message. */
  attachments: readonly Attachment[];
  /** Opens the viewer, which the screen mounts: this row may be removed while the viewer is open. */
  onOpen: (opened: OpenedAttachment) => void;
  onLongPress?: () => void;
}

export function RoomMessageAttachment({ attachments, onOpen, ...shown }: Props) {
  const { attachment } = shown;
  // The file may expire while it is shown. And right after the app's start, only the device's clock is known, which may
  // be wrong.
  const expired = useSyncExternalStore(followMinutes, () => roomAttachmentExpiryKind(attachment));
  if (expired) return <RoomExpiredAttachment kind={expired} />;
  if (attachment.mediaKind !== 'image') {
    return <RoomDownloadCard {...shown} onPlay={() => onOpen({ video: attachment })} />;
  }
  const open = () => {
    const gallery = roomImageGallery(attachments, attachment.attachmentId);
    if (gallery) onOpen({ gallery });
  };
  return <RoomInlineImage {...shown} onPress={open} />;
}

function RoomExpiredAttachment({ kind }: { kind: 'image' | 'attachment' }) {
  const { t } = useTranslation();
  const styles = useStyles();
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

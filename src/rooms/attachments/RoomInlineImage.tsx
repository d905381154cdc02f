import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { createGalleryPicture } from '@/files/gallery/galleryPicture';
import type { RoomMessageAttachment } from '@/model/room/room';
import { UncachedImage } from '@/platform/uncachedImage';
import { Icon } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { chosenFiles } from './chosenFiles';
import { pictureRatios } from './pictureRatios';
import { loadRoomAttachmentPreview } from './roomAttachmentDownload';

/** The height is fixed, so a picture that loads later does not move the messages. */
const HEIGHT = 176;
const WIDEST = 240;
const NARROWEST = 72;

interface Props {
  roomId: string;
  attachment: RoomMessageAttachment;
  onPress: () => void;
  onLongPress?: () => void;
}

export function RoomInlineImage({ roomId, attachment, onPress, onLongPress }: Props) {
  const { attachmentId, name } = attachment;
  const { t } = useTranslation();
  const styles = useStyles();
  const [{ uri, failed }, picture] = useModel(
    () =>
      createGalleryPicture(
        async (signal) =>
          chosenFiles.get(attachmentId) ?? loadRoomAttachmentPreview(roomId, attachmentId, signal),
      ),
    [roomId, attachmentId],
  );
  const [drawnUri, setDrawnUri] = useState<string | null>();
  const ratio = pictureRatios.get(attachmentId);
  const width = ratio ? Math.max(NARROWEST, Math.min(WIDEST, HEIGHT * ratio)) : WIDEST;

  function showDrawn(ratio: number): void {
    pictureRatios.set(attachmentId, ratio);
    setDrawnUri(uri);
  }

  if (failed) {
    return (
      <Pressable
        role="button"
        accessibilityLabel={t('retry')}
        onPress={picture.retry}
        onLongPress={onLongPress}
        style={[styles.frame, styles.failed]}
        testID="room-image-retry"
      >
        <Icon name="refresh" tone="secondary" />
        <Text step="metadata" tone="secondary" centred>
          {t('spaces_attachment_preview_failed')}
        </Text>
      </Pressable>
    );
  }
  if (uri === null) {
    return (
      <View style={[styles.frame, { width }]}>
        <Spinner tone="tertiary" />
      </View>
    );
  }
  return (
    <Pressable
      role="button"
      accessibilityLabel={t('spaces_attachment_preview', { name })}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [styles.frame, styles.mount, { width }, pressed && styles.pressed]}
      testID="room-image"
    >
      {drawnUri !== uri && <Spinner tone="tertiary" aria-hidden />}
      <UncachedImage
        uri={uri}
        onLoad={showDrawn}
        onError={() => {
          // The phone's copy of a sent picture is gone after a sign-out. The picture is then loaded from
          // the service.
          if (chosenFiles.delete(attachmentId)) void picture.retry();
          else picture.fail();
        }}
      />
    </Pressable>
  );
}

const useStyles = themedStyles((colors, isDark) => ({
  frame: {
    width: WIDEST,
    maxWidth: '100%',
    height: HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 12,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surfaceHover,
  },
  // Visible beside a picture that is too narrow or too wide to fill the frame.
  mount: { backgroundColor: isDark ? colors.surface : colors.bg },
  failed: { gap: 8, padding: 16 },
  pressed: { opacity: 0.8 },
}));

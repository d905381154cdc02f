import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { EdgeInsets } from 'react-native-safe-area-context';
import { createGalleryPicture } from '@/files/gallery/galleryPicture';
import { i18n } from '@/i18n/setup';
import type { RoomMessageAttachment } from '@/model/room/room';
import { escapeHtml } from '@/model/text/escapeHtml';
import { visibleName } from '@/model/text/visibleText';
import { WebFrame } from '@/platform/webFrame';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { LiveText } from '@/ui/status/LiveText';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { fixedColors } from '@/ui/theme/fixedColors';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { getRoomAttachmentDownloadUrl } from './roomAttachmentDownload';
import { SaveButton } from './SaveButton';
import { useRoomAttachmentSave } from './useRoomAttachmentSave';

const VIDEO_FAILED = 'failed';

/**
 * A page that plays one video. If the video can't be loaded, the page itself reports this, because the web
 * view has no event for it.
 */
const videoPage = (url: string): string => `<!doctype html>
<html lang="${i18n.language}"><head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; media-src https: ${escapeHtml(new URL(url).origin)}; img-src data:; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<style>html, body, video { display: block; width: 100%; height: 100%; margin: 0; background: #000; object-fit: contain }</style>
</head><body>
<video controls controlslist="nodownload" autoplay playsinline src="${escapeHtml(url)}" onerror="ReactNativeWebView.postMessage('${VIDEO_FAILED}')"></video>
</body></html>`;

interface Props {
  roomId: string;
  attachment: RoomMessageAttachment;
  safeAreaInsets: EdgeInsets;
  onClose: () => void;
}

export function RoomVideoViewer({ roomId, attachment, safeAreaInsets, onClose }: Props) {
  const { attachmentId, name } = attachment;
  const { top, right, bottom, left } = safeAreaInsets;
  const { t } = useTranslation();
  const styles = useStyles();
  const { saving, notice, save } = useRoomAttachmentSave(roomId, attachment);
  const [{ uri, failed }, { fail }] = useModel(
    () => createGalleryPicture(() => getRoomAttachmentDownloadUrl(roomId, attachmentId)),
    [roomId, attachmentId],
  );

  return (
    <View
      style={[styles.page, { paddingTop: top, paddingRight: right, paddingLeft: left }]}
      testID="room-video-viewer"
    >
      <View style={styles.header}>
        <HeaderIconButton
          icon="close"
          label={t('close')}
          onPress={onClose}
          testID="room-video-close"
        />
        <View style={styles.words}>
          <Text role="heading" step="navigationTitle" numberOfLines={1}>
            {visibleName(name)}
          </Text>
          {notice && (
            <Text step="metadata" tone={notice.tone} numberOfLines={2}>
              {notice.text}
            </Text>
          )}
        </View>
        <SaveButton name={name} saving={saving} onPress={save} />
      </View>
      <View style={[styles.stage, { paddingBottom: bottom }]}>
        {failed ? (
          <LiveText role="alert" step="secondary" tone="onColor" centred style={styles.failure}>
            {t('spaces_video_preview_failed')}
          </LiveText>
        ) : uri === null ? (
          <Spinner size="large" tone="onColor" />
        ) : (
          <WebFrame
            html={videoPage(uri)}
            baseUrl="about:blank"
            playsMedia
            title={name}
            onMessage={(text) => text === VIDEO_FAILED && fail()}
            onError={fail}
            onGone={fail}
            testID="room-video"
          />
        )}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  page: { flex: 1, backgroundColor: colors.bg },
  header: { minHeight: 56, flexDirection: 'row', alignItems: 'center', paddingRight: 12 },
  words: { flex: 1, paddingRight: 12, paddingVertical: 4 },
  stage: { flex: 1, justifyContent: 'center', backgroundColor: fixedColors.cameraBackground },
  failure: { padding: 32 },
}));

import { useTranslation } from 'react-i18next';
import type { StyleProp, TextStyle } from 'react-native';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { ROOM_MESSAGE_MAX_ATTACHMENTS } from './roomComposerContents';
import type { RoomComposerState } from './roomComposerModel';

interface Props {
  state: Pick<RoomComposerState, 'attachments' | 'fileTrouble'>;
  /** The text about a failed upload. The desktop's text also says that the upload can be retried. */
  failure?: 'upload_failed' | 'desktop_room_attachment_failed';
  style?: StyleProp<TextStyle>;
}

/** Says which chosen files will not be sent: those whose upload failed, or those beyond the limit. */
export function RoomFileNotices({ state, failure = 'upload_failed', style }: Props) {
  const { t } = useTranslation();
  const { attachments, fileTrouble } = state;
  const hasFailed =
    fileTrouble === 'failed' || attachments.some(({ status }) => status === 'failed');
  const max = ROOM_MESSAGE_MAX_ATTACHMENTS;
  return (
    <>
      <ErrorLine text={hasFailed ? t(failure) : null} style={style} />
      <ErrorLine
        text={fileTrouble === 'full' ? t('composer_files_full', { max }) : null}
        style={style}
        testID="room-files-full"
      />
    </>
  );
}

import { useTranslation } from 'react-i18next';
import type { StyleProp, TextStyle } from 'react-native';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { ROOM_MESSAGE_MAX_ATTACHMENTS } from './roomComposerContents';
import type { RoomComposerState } from './roomComposerModel';

interface Props {
  state: Pick<RoomComposerState, 'attachments' | 'fileTrouble'>;
  /** Where a failed file can go up again, that is said too. */
  failure?: 'upload_failed' | 'desktop_room_attachment_failed';
  style?: StyleProp<TextStyle>;
}

/** Says that files which were chosen will not go with the message. */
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

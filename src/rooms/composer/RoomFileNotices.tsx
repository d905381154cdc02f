import { useTranslation } from 'react-i18next';
import type { StyleProp, TextStyle } from 'react-native';
import { namesByReason } from '@/files/transfer/namesByReason';
import { isRecord } from '@/model/value/isRecord';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { nameFirst } from '@/ui/text/nameFirst';
import { ROOM_MESSAGE_MAX_ATTACHMENTS, waitsForFile } from './roomComposerContents';
import type { RoomComposerState } from './roomComposerModel';

interface Props {
  state: Pick<RoomComposerState, 'attachments' | 'fileTrouble'>;
  style?: StyleProp<TextStyle>;
}

/** Says which chosen files will not be sent, and why. */
export function RoomFileNotices({ state, style }: Props) {
  const { t } = useTranslation();
  const { attachments, fileTrouble } = state;
  const failed = attachments.flatMap(({ status, name, failure: reason = '' }) =>
    status === 'failed' ? { name, reason } : [],
  );
  const max = ROOM_MESSAGE_MAX_ATTACHMENTS;
  const withReason = (what: string, reason: string) =>
    reason ? t('failure_with_reason', { what, reason }) : what;
  return (
    <>
      {namesByReason(failed).map(([reason, names]) => (
        <ErrorLine
          key={reason}
          // A long list of names is shortened. It would push the files and the messages off a phone's screen.
          text={withReason(t('upload_of_file_failed', { name: nameFirst(names) }), reason)}
          isGrowing={waitsForFile(state)}
          style={style}
        />
      ))}
      <ErrorLine
        text={isRecord(fileTrouble) && withReason(t('upload_failed'), fileTrouble.reason)}
        style={style}
      />
      <ErrorLine
        text={fileTrouble === 'full' ? t('composer_files_full', { max }) : null}
        style={style}
        testID="room-files-full"
      />
    </>
  );
}

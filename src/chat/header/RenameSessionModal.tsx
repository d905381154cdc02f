import { useTranslation } from 'react-i18next';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { useModelState } from '@/ui/useModel';
import type { SessionRename } from './sessionRename';

/** Draws the dialog of `useSessionRename`. Typing in the dialog redraws nothing else. */
export function RenameSessionModal({ rename }: { rename: SessionRename }) {
  const { t } = useTranslation();
  const { sessionId, input, saving } = useModelState(rename);
  return (
    <FieldDialog
      visible={sessionId !== null}
      title={t('rename_session')}
      value={input}
      onChangeText={rename.setInput}
      field={{ placeholder: t('rename_session_placeholder') }}
      confirmLabel={t('confirm')}
      busyLabel={t('rename_saving')}
      busy={saving}
      onConfirm={rename.confirm}
      onCancel={rename.close}
      testID="rename-session"
    />
  );
}

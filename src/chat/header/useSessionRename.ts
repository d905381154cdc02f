import { useTranslation } from 'react-i18next';
import { describeFailure } from '@/i18n/describeFailure';
import { alert } from '@/platform/dialogs';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { useModel } from '@/ui/useModel';
import { createSessionRename, type SessionRename } from './sessionRename';

/** The model of the dialog that `RenameSessionModal` draws. `open(session)` opens the dialog. */
export function useSessionRename(): SessionRename {
  const { t } = useTranslation();
  const onFailure = (error: unknown) =>
    alert(t('rename_failed'), describeFailure(error, t('error_unknown')));
  const [, rename] = useModel(
    (inputs: () => typeof onFailure) =>
      createSessionRename({
        rename: accountRuntime.renameSession,
        onFailure: (error) => inputs()(error),
      }),
    [],
    { inputs: onFailure, select: () => null },
  );
  return rename;
}

import type { TFunction } from 'i18next';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { alert, confirm } from '@/platform/dialogs';
import { tellFailed } from '@/ui/status/tellFailed';

export const confirmSessionDeletion = (t: TFunction): Promise<boolean> =>
  confirm({
    title: t('delete_session'),
    message: t('confirm_delete_session'),
    confirmLabel: t('confirm_delete_session_action'),
    cancelLabel: t('cancel'),
    destructive: true,
  });

export const alertDeletionOffline = (t: TFunction): void =>
  alert(t('delete_session_failed'), t('delete_session_offline'));

/** Tells the person if they may not delete the session. `otherwise` is the text for all other failures. */
export const alertDeletionFailed = (t: TFunction, error: unknown, otherwise?: string): void =>
  tellFailed(
    'delete_session_failed',
    error,
    isRefusal(error, 'FORBIDDEN') ? t('delete_session_forbidden') : otherwise || t('error_unknown'),
  );

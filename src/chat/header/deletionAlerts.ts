import type { TFunction } from 'i18next';
import { describeOpenWork, type OpenWork, readOpenWork } from '@/chat/ending/conversationEnd';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { Session } from '@/model/session/session';
import { alert, confirm } from '@/platform/dialogs';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { tellFailed } from '@/ui/status/tellFailed';
import { nameFirst } from '@/ui/text/nameFirst';
import { countWorkersAtWork } from './workersAtWork';

export async function confirmSessionDeletion(
  t: TFunction,
  session: Session,
  knownWork?: OpenWork,
): Promise<boolean> {
  const [workers, openWork] = await Promise.all([
    // The question must appear even if the database fails.
    countWorkersAtWork(session.id).catch(() => 0),
    knownWork ?? readOpenWork([session.id], scheduleClient),
  ]);
  const sentences = [
    t('confirm_delete_session'),
    workers > 0 && t('delete_manager_workers', { count: workers }),
    describeOpenWork(t, openWork),
  ];
  return confirm({
    title: t('delete_session'),
    message: nameFirst(listedName(session, t), sentences.filter(Boolean).join('\n')),
    confirmLabel: t('confirm_delete_session_action'),
    cancelLabel: t('cancel'),
    destructive: true,
  });
}

export const alertDeletionOffline = (t: TFunction): void =>
  alert(t('delete_session_failed'), t('delete_session_offline'));

/** Tells the person if they may not delete the session. `otherwise` is the text for all other failures. */
export const alertDeletionFailed = (t: TFunction, error: unknown, otherwise?: string): void =>
  tellFailed(
    'delete_session_failed',
    error,
    isRefusal(error, 'FORBIDDEN') ? t('delete_session_forbidden') : otherwise || t('error_unknown'),
  );

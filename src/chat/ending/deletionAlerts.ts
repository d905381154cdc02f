import type { TFunction } from 'i18next';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import type { Session } from '@/model/session/session';
import { alert, confirm } from '@/platform/dialogs';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { tellFailed } from '@/ui/status/tellFailed';
import { nameFirst } from '@/ui/text/nameFirst';
import { describeOpenWork, readOpenWork } from './conversationEnd';

/** The sessions about which a question is about to appear. */
const aboutToAsk = new Set<string>();

/**
 * With `afterSwipe`, the person has already pressed "delete" behind a row of a list. A second press before the question
 * appears does nothing.
 */
export async function confirmSessionDeletion(
  t: TFunction,
  session: Session,
  { afterSwipe = false } = {},
): Promise<boolean> {
  const { id } = session;
  if (aboutToAsk.has(id)) return false;
  aboutToAsk.add(id);
  const openWork = await readOpenWork([id], scheduleClient);
  aboutToAsk.delete(id);
  // The swipe is enough of a confirmation if the session certainly has neither scheduled tasks nor workers.
  if (afterSwipe && openWork.schedules === 0 && openWork.workers === 0) return true;
  return confirm({
    title: t('delete_session'),
    message: nameFirst(
      listedName(session, t),
      describeOpenWork(t, openWork, t('confirm_delete_session')),
    ),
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

import type { TFunction } from 'i18next';
import { isRefusal } from '@/model/failure/apiErrorStatus';
import { getLiveSessionActivitySnapshot, type Session } from '@/model/session/session';
import { alert, confirm } from '@/platform/dialogs';
import { listedName } from '@/projects/session-row/untitled';
import { scheduleClient } from '@/schedules/scheduleClient';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { tellFailed } from '@/ui/status/tellFailed';
import { nameFirst } from '@/ui/text/nameFirst';
import { describeOpenWork, readOpenWork } from './conversationEnd';
import { hasUnsentMessages } from './hasUnsentMessages';

/** The sessions about which a question is about to appear. */
const aboutToAsk = new Set<string>();

/**
 * Whether the session's agent is at work, or waits for the person. Null if nothing was heard of its run for minutes. After
 * a break of the connection the service is asked, because the agent may have begun meanwhile. Fails if it doesn't answer.
 */
async function isRunning({ id, localCreationState }: Session): Promise<boolean | null> {
  // Without a message, no agent has begun.
  if (localCreationState === 'draft') return false;
  const activity = await accountRuntime.readActivity(id);
  if (!activity) return false;
  return getLiveSessionActivitySnapshot(activity) ? true : null;
}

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
  const openWork = await readOpenWork([id], scheduleClient, isRunning(session));
  aboutToAsk.delete(id);
  const unsent = hasUnsentMessages(id) ? t('ending_deletes_unsent') : '';
  const consequences = describeOpenWork(t, openWork, unsent);
  // The swipe is enough of a confirmation if the question would name nothing but the conversation.
  if (afterSwipe && !consequences) return true;
  return confirm({
    title: t('delete_session'),
    message: nameFirst(
      listedName(session, t),
      [t('confirm_delete_session'), consequences].filter(Boolean).join('\n'),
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

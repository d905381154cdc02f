import type { TFunction } from 'i18next';
import { isInternalSession, type Session } from '@/model/session/session';
import {
  hasSessionExternalChannel,
  isSessionPinned,
  isWaitingWorker,
} from '@/model/session/sessionList';
import { listedName } from './untitled';

/** An item in the menu of a session's row. */
export interface SessionOffer {
  action: 'togglePin' | 'toggleUnread' | 'rename';
  label: string;
}

interface Viewer {
  accountId: string | undefined;
  unreadCount: number;
}

/** The texts of a session's row on every surface, and the actions in its menu. */
export function describeSessionRow(
  session: Session,
  { accountId, unreadCount }: Viewer,
  t: TFunction,
) {
  /**
   * Whether the session belongs to the person. Lists offer to rename or delete only such sessions. Who may
   * write in a session is decided by the service (`canManageSession`).
   */
  const isOwn = !!accountId && session.userId === accountId;
  const isPinned = isSessionPinned(session);
  const offers: SessionOffer[] = [
    { action: 'togglePin', label: t(isPinned ? 'unpin_session' : 'pin_session') },
  ];
  // A worker that waits stays unread until it has its answer, and the messages of internal sessions are never counted.
  if (!isWaitingWorker(session) && !isInternalSession(session)) {
    offers.push({
      action: 'toggleUnread',
      label: t(unreadCount > 0 ? 'mark_read' : 'mark_unread'),
    });
  }
  if (isOwn) offers.push({ action: 'rename', label: t('rename_session') });
  return {
    title: listedName(session, t),
    isOwn,
    /** Whether the session is a colleague's, in which the person may not write. */
    isReadOnly: !isOwn && !!session.sharedMachineSession && !session.canManage,
    isPinned,
    isExternal: hasSessionExternalChannel(session),
    offers,
  };
}

/** Empty if the service has not said who owns the session. */
export const sessionOwnerName = (
  session: Pick<Session, 'ownerName' | 'ownerPhone' | 'ownerEmail'> | undefined,
): string => session?.ownerName || session?.ownerPhone || session?.ownerEmail || '';
